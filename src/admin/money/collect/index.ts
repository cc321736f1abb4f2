/*
 * Makes the payment dialog available to other screens and loads its code on request; without a job
 * the payment picker opens instead.
 */
import { screens } from '../../../shared/business/screens.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'

const collect = onDemand(() => import('./collect.ts'))

export function install(): void {
  screens.openCollectPayment = async (jobId, method) => {
    if (jobId) await (await collect())?.openCollectPayment(jobId, method)
    else screens.openPaymentPicker?.()
  }
}
