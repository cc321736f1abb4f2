import { onDemand } from '../../shared/ui/on-demand.ts'
import { screens } from '../screens.ts'

const collect = onDemand(() => import('./collect-sheet.ts'))

export function install(): void {
  screens.openCollectPayment = async (jobId) => {
    if (jobId) await (await collect())?.openCollectPayment(jobId)
  }
}
