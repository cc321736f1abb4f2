import { screens } from '../../../shared/business/screens.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'

const refund = onDemand(() => import('./refund.ts'))
const picker = onDemand(() => import('./payment-picker.ts'))

/** The list of all money that came in and is still due, and giving money back. */
export function install(): void {
  screens.openRefund = async (jobId) => (await refund())?.openRefund(jobId)
  screens.openPaymentPicker = async () => (await picker())?.openPaymentPicker()
}
