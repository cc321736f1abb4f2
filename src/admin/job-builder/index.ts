import { canDo } from '../core/person.ts'
import { screens } from '../core/screens.ts'

export function install(): void {
  screens.openNewJob = async (prefill) => {
    if (canDo('jobs', 'create')) (await import('./new-job.ts')).openNewJob(prefill)
  }
}
