/*
 * Registers the opener of the new-job screen, whose module is loaded at the first permitted use.
 */
import { onDemand } from '../core/on-demand.ts'
import { canDo } from '../core/person.ts'
import { screens } from '../core/screens.ts'

const newJob = onDemand(() => import('./new-job.ts'))

export function install(): void {
  screens.openNewJob = async (prefill) => {
    // The permission is checked first, so without it nothing is loaded.
    if (canDo('jobs', 'create')) (await newJob())?.openNewJob(prefill)
  }
}
