/*
 * Fits an InvoiceForm into the shape of a PanelForm. Drawing, validating and submitting go to the
 * form, while the amount, its check and the redraw come from the Collecting object that the caller
 * hands in. A preview button stands below as long as the form has no link.
 */
import { html, nothing } from 'lit-html'
import { findJob } from '../../shared/business/store.ts'
import type { Collecting, PanelForm } from '../../shared/money/collecting.ts'
import { InvoiceForm } from '../../shared/money/invoice-form.ts'
import { buildPayLink, type PayableInvoice } from '../../shared/money/payable-invoice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'

/** Asks the customer to pay later, on the page that the invoice's link opens. */
export function invoicePanel(collecting: Collecting, adjustments: () => PayableInvoice['adjustments']): PanelForm {
  const { jobId } = collecting
  const form = new InvoiceForm({
    jobId,
    // A function, so that the form gets amount and adjustments as they stand at the call; 12550
    // cents give 125.5.
    invoice: () => ({ amount: Number(collecting.cents) / 100, adjustments: adjustments() }),
    redraw: collecting.redraw,
    amountId: 'cp-amount',
    check: () => collecting.checkAmounts(),
    noTexts: 'SMS and Both: Not set up',
  })

  const preview = () => {
    const job = findJob(jobId)
    const page = job && buildPayLink(job)
    if (page) window.open(page, '_blank', 'noopener')
    else showToast('Send the invoice first to generate a preview link.', 'error')
  }

  return {
    // A getter, because a copied value would keep the label from the moment the panel was made.
    get submitLabel() {
      return form.submitLabel
    },
    draw: () => html`
      ${form.draw()}
      ${
        form.hasLink
          ? nothing
          : html`<button type="button" class="btn btn-block" @click=${preview}>Preview Invoice</button>`
      }
    `,
    validate: form.validate,
    submit: () => form.submit(),
  }
}
