import { InTurn } from '../../shared/platform/in-turn.ts'
import { changedRows, messageOf } from '../../shared/platform/rows.ts'
import { type JobStatus, statusLabel } from '../../shared/rules/job-status.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { logJobActivity } from '../core/activity-log.ts'
import { db } from '../core/backend.ts'
import type { JobRecord } from '../core/records/job.ts'
import { screens } from '../core/screens.ts'
import { changed, findJob } from '../core/store.ts'
import { confirmToCustomer } from './job-mail.ts'

const changes = new InTurn<JobRecord>()

/** The one way in which a job's status changes. */
export function updateJobStatus(id: number, status: JobStatus): Promise<void> {
  const job = findJob(id)
  return job ? changes.run(job, () => changeStatus(job, status)) : Promise.resolve()
}

async function changeStatus(job: JobRecord, status: JobStatus): Promise<void> {
  const before = job.status
  if (before === status) return
  if (!job.supabaseId) return showToast('This job is not saved yet. Try again in a moment.', 'error')
  show(job, status)
  try {
    await changedRows(db.from('jobs').update({ status }).eq('id', job.supabaseId).select('id'))
  } catch (error) {
    show(job, before)
    showToast(`The status of job #${job.jobNumber} was not changed. ${messageOf(error)}`, 'error')
    return
  }
  // A load that was asked for before the write may have brought the old status back.
  show(job, status)
  // Only what is stored is told on: to the log, the person and the customer.
  logJobActivity(job, `Status changed — ${statusLabel(before)} → ${statusLabel(status)}`)
  showToast(`Status updated to ${statusLabel(status)}`, 'success')
  if (status === 'Confirmed') job.undated ? askForDay(job) : void confirmToCustomer(job)
}

/** A quote that becomes scheduled needs a day first; the customer is told once it has one. */
function askForDay(job: JobRecord): void {
  screens.openJob?.(job.id, 'schedule')
  showToast('Pick the day. The customer gets the confirmation email once it is saved.')
}

function show(job: JobRecord, status: string): void {
  job.status = status
  changed()
}
