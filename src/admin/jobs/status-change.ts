import { logJobActivity } from '../../shared/business/activity-log.ts'
import { JobMovedOn, moveJob } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { type JobStatus, statusLabel } from '../../shared/rules/job-status.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { confirmToCustomer } from './job-mail.ts'

/** The one way in which a job's status changes. `from` is the one that the person saw. */
export async function updateJobStatus(id: string, from: string, status: JobStatus): Promise<void> {
  const job = findJob(id)
  if (!job || job.status === status) return
  let isOurs: boolean
  try {
    isOurs = await moveJob(job, from, status)
  } catch (error) {
    const about = error instanceof JobMovedOn ? '' : `The status of job #${job.jobNumber} was not changed. `
    return showToast(about + messageOf(error), 'error')
  }
  // Only what is stored is told on: to the log, the person and the customer. Of two who did the same, one tells it.
  if (isOurs) logJobActivity(job, `Status changed — ${statusLabel(from)} → ${statusLabel(status)}`)
  showToast(`Status updated to ${statusLabel(status)}`, 'success')
  // Somebody may have thought better of it meanwhile.
  if (isOurs && status === 'Confirmed' && job.status === status)
    job.undated ? askForDay(job) : void confirmToCustomer(job)
}

/** A quote that becomes scheduled needs a day first; the customer is told once it has one. */
function askForDay(job: JobRecord): void {
  screens.openJob?.(job.id, 'schedule')
  showToast('Pick the day. The customer gets the confirmation email once it is saved.')
}
