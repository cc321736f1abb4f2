import './invoice-panel.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { smsOn } from '../../shared/business/backend.ts'
import { jobEmail, jobTextPhone } from '../../shared/business/job-view.ts'
import { findJob } from '../../shared/business/store.ts'
import { jobOf } from '../../shared/money/money-calls.ts'
import {
  buildPayLink,
  copyText,
  type InvoiceChannel,
  payLinkFor,
  sendPayableInvoice,
} from '../../shared/money/payable-invoice.ts'
import { rowIds } from '../../shared/money/write.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { displayPhone, toE164 } from '../../shared/rules/sms.ts'
import { field } from '../../shared/ui/edit-sheet.ts'
import { segmented } from '../../shared/ui/segmented.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { formatCurrency } from '../format.ts'

/**
 * Asks the customer to pay an amount later, on the page that the invoice's link opens. Stands in the sheet of whoever
 * opened it, which learns when the invoice went out.
 */
export function invoicePanel(jobId: string, amount: number, onSent?: () => void): HTMLElement {
  const host = document.createElement('div')
  host.className = 'ip'
  const opened = jobOf(jobId)
  const phone = jobTextPhone(opened)
  const canText = smsOn() && toE164(phone) !== null
  const textLock = canText ? {} : { disabled: true, sub: 'Not set up' }
  const channels = [
    { value: 'email', label: 'Email' },
    { value: 'sms', label: 'SMS', ...textLock },
    { value: 'both', label: 'Both', ...textLock },
    { value: 'link', label: 'Copy link' },
  ] as const
  let email = jobEmail(opened).trim()
  let channel: InvoiceChannel = 'email'
  let [link, problem, sent] = ['', '', '']
  let isBusy = false
  let ids = rowIds()

  const draw = () => render(sent ? html`<p role="status">${sent}</p>` : form(), host)

  const send = async () => {
    if (isBusy) return
    const byMail = channel === 'email' || channel === 'both'
    problem = byMail && !email ? 'An email is required to send the invoice.' : ''
    if (problem) return draw()
    isBusy = true
    draw()
    try {
      await sendBy(channel)
    } catch (error) {
      console.error('[Send Payable Invoice] failed:', error)
      problem = messageOf(error) || 'Failed to send invoice.'
    }
    isBusy = false
    draw()
  }

  const sendBy = async (channel: InvoiceChannel) => {
    const invoice = { id: ids(amount), amount, channel, email }
    const { number, token } = await sendPayableInvoice(jobOf(jobId), invoice)
    ids = rowIds()
    if (channel === 'link') {
      link = await payLinkFor(token)
      const isCopied = await copyText(link)
      showToast(`Payment link for ${number} ${isCopied ? 'copied' : 'is ready — tap Copy'}`, 'success')
      return
    }
    const to = { email: `to ${email}`, sms: 'by text', both: `to ${email} and by text` }[channel]
    sent = `Invoice ${number} sent ${to}`
    showToast(sent, 'success')
    onSent?.()
  }

  const copy = async () => {
    const input = host.querySelector<HTMLInputElement>('#cp-invoice-link')!
    input.select()
    // The old way still works in web views that refuse the new one.
    const isCopied = (await copyText(link)) || document.execCommand('copy')
    showToast(isCopied ? 'Payment link copied' : 'Select the link and copy it', isCopied ? 'success' : undefined)
  }

  const preview = () => {
    const job = findJob(jobId)
    const page = job && buildPayLink(job)
    if (page) window.open(page, '_blank', 'noopener')
    else showToast('Send the invoice first to generate a preview link.', 'error')
  }

  const form = (): TemplateResult => html`
    <p class="ip-amount"><span>Payment Request</span><strong>${formatCurrency(amount)}</strong></p>
    ${segmented<InvoiceChannel>({
      label: 'Payment Request',
      className: 'ip-channels',
      segments: channels,
      value: channel,
      onPick: (picked) => {
        channel = picked
        problem = ''
        draw()
      },
    })}
    ${
      link
        ? html`${field({
            id: 'cp-invoice-link',
            label: 'Payment link (send it any way you like)',
            value: link,
            attrs: { readonly: true },
          })}
            <button type="button" class="btn btn-block" @click=${copy}>Copy</button>`
        : nothing
    }
    <h3 class="card-title">Recipient</h3>
    ${field({
      id: 'cp-invoice-email',
      label: 'Email',
      type: 'email',
      value: email,
      attrs: { maxlength: 200, autocomplete: 'off' },
      onInput: (text) => {
        email = text.trim()
      },
    })}
    ${field({ id: 'cp-invoice-phone', label: 'Phone', value: phone && displayPhone(phone), attrs: { readonly: true } })}
    <p class="fld-err" role="alert">${problem}</p>
    <button
      type="button"
      class="btn btn-primary btn-block"
      aria-busy=${isBusy ? 'true' : nothing}
      ?disabled=${isBusy}
      @click=${send}
    >
      ${isBusy ? 'Sending...' : channel === 'link' ? 'Create link' : 'Send Invoice'}
    </button>
    <button type="button" class="btn btn-block" @click=${preview}>Preview Invoice</button>
  `
  draw()
  return host
}
