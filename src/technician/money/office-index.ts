import { onDemand } from '../../shared/ui/on-demand.ts'
import { screens } from '../screens.ts'
import { views } from '../views.ts'

const refund = onDemand(() => import('./refund.ts'))

/** What is left to the office unless a role has the right to it: the list of payments, and giving money back. */
export function install(): void {
  views.provide('payments', async () => (await import('./payments-view.ts')).paymentsView)
  screens.openRefund = async (jobId) => (await refund())?.openRefund(jobId)
}
