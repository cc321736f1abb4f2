import { findJob } from '../../../shared/business/store.ts'
import { onDemand } from '../../../shared/ui/layers/on-demand.ts'
import { screens } from '../../screens.ts'

const jobBuilder = onDemand(() => import('../../../shared/job-builder/job-builder.ts'))
const vehicles = onDemand(() => import('../../../shared/vehicles/screen.ts'))
const sheets = onDemand(() => import('./sheets.ts'))

/** Changing a job on the phone, for people who may. */
export function install(): void {
  screens.editItems = async (jobId) => (await jobBuilder())?.editItems(jobId) ?? false
  screens.openVehicle = async (options) => (await vehicles())?.openVehicle(options) ?? []
  screens.openEdit = async (id, what) => {
    // Jobs from before lines existed have sheets of their own.
    const isByLines = (what === 'service' || what === 'price') && findJob(id)?.items.length
    if (isByLines) void screens.editItems?.(id)
    else (await sheets())?.openSheet(id, what)
  }
}
