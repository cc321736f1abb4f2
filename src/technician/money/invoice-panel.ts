import { html, nothing, render } from 'lit-html'
import { findJob } from '../../shared/business/store.ts'
import { InvoiceForm } from '../../shared/money/invoice-form.ts'
import { buildPayLink } from '../../shared/money/payable-invoice.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { formatCurrency } from '../format.ts'

/**
 * Asks the customer to pay an amount later, on the page that the invoice's link opens. Stands in the sheet of whoever
 * opened it, which learns when the invoice went out.
 */
export function invoicePanel(jobId: string, amount: number, onSent: () => void): HTMLElement {
  const host = document.createElement('div')
  host.className = 'es-part'
  let [problem, sent, isBusy] = ['', '', false]
  const draw = () => render(sent ? html`<p role="status">${sent}</p>` : content(), host)
  const form = new InvoiceForm({
    jobId,
    invoice: () => ({ amount }),
    redraw: draw,
    noTexts: 'SMS and Both: Not set up',
  })

  const send = async () => {
    if (isBusy) return
    problem = Object.values(form.validate()).join('')
    isBusy = !problem
    draw()
    if (problem) return
    try {
      sent = (await form.submit()) ?? ''
    } catch (error) {
      console.error('[Send Payable Invoice] failed:', error)
      problem = messageOf(error) || 'Failed to send invoice.'
    }
    isBusy = false
    draw()
    if (!sent) return
    showToast(sent, 'success')
    onSent()
  }

  const preview = () => {
    const job = findJob(jobId)
    const page = job && buildPayLink(job)
    if (page) window.open(page, '_blank', 'noopener')
    else showToast('Send the invoice first to generate a preview link.', 'error')
  }

  const content = () => html`
    ${rows(row({ label: 'Payment Request', title: formatCurrency(amount) }))} ${form.draw()}
    <p class="fld-err" role="alert">${problem}</p>
    <button
      type="button"
      class="btn btn-primary btn-block"
      aria-busy=${isBusy ? 'true' : nothing}
      ?disabled=${isBusy}
      @click=${send}
    >
      ${isBusy ? 'Sending...' : form.submitLabel}
    </button>
    ${
      form.hasLink
        ? nothing
        : html`<button type="button" class="btn btn-block" @click=${preview}>Preview Invoice</button>`
    }
  `
  draw()
  return host
}
