import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { screens } from '../screens.ts'

const sheet = onDemand(() => import('./sheet.ts'))

export function install(): void {
  screens.openInspection = async (jobId, phase, onDone) => (await sheet())?.openInspection(jobId, phase, onDone)
}
