import type { PanelForm } from '../../../shared/money/collecting.ts'
import { InvoiceForm } from '../../../shared/money/invoice-form.ts'
import type { CollectDialog } from './dialog.ts'

/** The customer pays later, on the page that the invoice's link opens. */
export const byInvoice = (collecting: CollectDialog): PanelForm =>
  new InvoiceForm({
    jobId: collecting.jobId,
    invoice: () => ({ amount: Number(collecting.cents) / 100 }),
    redraw: collecting.redraw,
    amountId: 'rp-amount',
    check: () => collecting.checkAmounts(),
  })
