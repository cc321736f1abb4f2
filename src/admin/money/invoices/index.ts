/*
 * Puts the openers for invoices and receipts on the shared `screens`. Each gets its module through
 * `onDemand` when it is called, and does nothing if no module comes back.
 */
import { screens } from '../../../shared/business/screens.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'

const viewer = onDemand(() => import('./invoice-viewer.ts'))
const sending = onDemand(() => import('./send-invoice.ts'))
const receipt = onDemand(() => import('../../../shared/money/receipt-sheet.ts'))

/** Invoices and receipts: to look at and to send. */
export function install(): void {
  screens.openInvoice = async (jobId) => (await viewer())?.openInvoice(jobId)
  screens.openSendInvoice = async (jobId) => (await sending())?.openSendInvoice(jobId)
  screens.openReceipt = async (...of) => (await receipt())?.openReceipt(...of)
}
