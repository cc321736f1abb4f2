/*
 * Hooks opening and closing a job into the shared screens; detail.ts is imported on demand.
 */
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { screens } from '../screens.ts'

const detail = onDemand(() => import('./detail.ts'))

export function install(): void {
  screens.openJob = async (id) => (await detail())?.openJob(id)
  screens.closeJob = async () => (await detail())?.closeJob()
}
