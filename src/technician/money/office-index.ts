import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { screens } from '../screens.ts'

const invoice = onDemand(() => import('./send-invoice.ts'))
const panel = onDemand(() => import('./invoice-panel.ts'))
const refund = onDemand(() => import('./refund.ts'))

/** What is left to the office unless a role has the right to it: invoices, refunds and the list of payments. */
export function install(): void {
  screens.openSendInvoice = async (jobId) => (await invoice())?.openSendInvoice(jobId)
  screens.invoicePanel = async (...options) => (await panel())?.invoicePanel(...options)
  screens.openRefund = async (jobId) => (await refund())?.openRefund(jobId)
}
