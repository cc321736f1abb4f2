/*
 * Fills in the handlers that collect a payment and open a receipt; each imports its sheet through
 * onDemand and does nothing without a module.
 */
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { screens } from '../screens.ts'

const collect = onDemand(() => import('./collect-sheet.ts'))
const receipt = onDemand(() => import('../../shared/money/receipt-sheet.ts'))

export function install(): void {
  screens.openCollectPayment = async (jobId) => {
    if (jobId) await (await collect())?.openCollectPayment(jobId)
  }
  screens.openReceipt = async (...of) => (await receipt())?.openReceipt(...of)
}
