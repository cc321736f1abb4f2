/*
 * Hangs the ways into the job screens on the shared `screens` object and fetches the code behind
 * each one on demand. It also listens to the store, so that confirmation mails can go out after a
 * change.
 */
import { canDo } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { JOBS, onChange } from '../../shared/business/store.ts'
import { inBackground, onDemand } from '../../shared/ui/layers/on-demand.ts'
import { loadPageParts } from '../core/slots/page-parts.ts'

const jobPage = onDemand(async () => {
  await loadPageParts()
  return import('./job-page.ts')
})
const statusPicker = onDemand(() => import('./status-picker.ts'))
const jobsList = onDemand(() => import('./jobs-list.ts'))
const jobMail = inBackground(() => import('./job-mail.ts'))

/** The job page and the one way to change a job's status. */
export function install(): void {
  screens.openJob = async (...job) => (await jobPage())?.openJob(...job)
  screens.openStatusPicker = async (id) => (await statusPicker())?.openStatusPicker(id)
  screens.openJobsOf = async (customerId) => (await jobsList())?.openJobsOf(customerId)
  onChange(async () => {
    // The mail code is fetched only once some job has `toConfirm` set; which of those are due is
    // left to `confirmDue`.
    if (canDo('jobs', 'update') && JOBS.some(({ toConfirm }) => toConfirm)) (await jobMail())?.confirmDue()
  })
}
