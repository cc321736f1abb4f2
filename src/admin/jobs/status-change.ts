import { jobLine } from '../../shared/business/activity-log.ts'
import { isToCome } from '../../shared/business/job-view.ts'
import { JobMovedOn, moveJob } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob } from '../../shared/business/store.ts'
import { failureText } from '../../shared/platform/rows.ts'
import { type JobStatus, statusLabel } from '../../shared/rules/jobs/job-status.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { readActivity } from './cards/activity.ts'
import { newConfirmation, whyNoConfirmation } from './job-mail.ts'

/** The one way in which a job's status changes. `from` is the one that the person saw. */
export async function updateJobStatus(id: string, from: string, status: JobStatus): Promise<void> {
  const job = findJob(id)
  if (!job || job.status === status) return
  const { discounts } = job
  // What has to follow is stored with the step: the customer is told of a scheduled job, also where no answer comes.
  const columns = { status, ...(status === 'Confirmed' && { to_confirm: newConfirmation() }) }
  const lines = [jobLine(job, `Status changed — ${statusLabel(from)} → ${statusLabel(status)}`)]
  try {
    await moveJob(job, from, { columns, lines })
  } catch (error) {
    const about = error instanceof JobMovedOn ? '' : `The status of job #${job.jobNumber} was not changed.`
    return showToast(failureText(about, error), 'error')
  }
  showToast(`Status updated to ${statusLabel(status)}`, 'success')
  if (from === 'Cancelled') tellLost(job, discounts)
  // Somebody may have thought better of it meanwhile.
  if (status === 'Confirmed' && job.status === status && !isToCome(job)) askForDay(job)
}

/** Others may have used a code or a reward while the job was cancelled. */
function tellLost(job: JobRecord, before: JobRecord['discounts']): void {
  const kept = new Set(job.discounts.map(({ id }) => id))
  const lost = before.flatMap(({ id, name }) => (kept.has(id) ? [] : name))
  if (!lost.length) return
  showToast(`No longer free for job #${job.jobNumber}: ${lost.join(', ')}. Check its price.`, 'error')
  void readActivity(job)
}

/** A quote that becomes scheduled needs a time to come first; the customer is told once it has one. */
function askForDay(job: JobRecord): void {
  screens.openJob?.(job.id, 'schedule')
  const mail = whyNoConfirmation(job) ? '' : ' The customer gets the confirmation email once it is saved.'
  showToast(`${job.undated ? 'Pick the day.' : 'Its time has passed. Pick the day and time.'}${mail}`)
}
