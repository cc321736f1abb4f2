import { logJobActivity } from '../../shared/business/activity-log.ts'
import { moveJob } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { type JobStatus, statusLabel } from '../../shared/rules/job-status.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { confirmToCustomer } from './job-mail.ts'

/** The one way in which a job's status changes. */
export async function updateJobStatus(id: string, status: JobStatus): Promise<void> {
  const job = findJob(id)
  if (!job || job.status === status) return
  const before = job.status
  try {
    await moveJob(job, status)
  } catch (error) {
    return showToast(`The status of job #${job.jobNumber} was not changed. ${messageOf(error)}`, 'error')
  }
  // Only what is stored is told on: to the log, the person and the customer.
  logJobActivity(job, `Status changed — ${statusLabel(before)} → ${statusLabel(status)}`)
  showToast(`Status updated to ${statusLabel(status)}`, 'success')
  // Somebody may have thought better of it meanwhile.
  if (status === 'Confirmed' && job.status === status) job.undated ? askForDay(job) : void confirmToCustomer(job)
}

/** A quote that becomes scheduled needs a day first; the customer is told once it has one. */
function askForDay(job: JobRecord): void {
  screens.openJob?.(job.id, 'schedule')
  showToast('Pick the day. The customer gets the confirmation email once it is saved.')
}
