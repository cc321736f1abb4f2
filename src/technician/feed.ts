import { now } from '../shared/business/collections.ts'
import { onRows } from '../shared/business/feeds.ts'
import { layOver, refreshJob } from '../shared/business/jobs.ts'
import { myEmployee, seesOnlyAssigned } from '../shared/business/person.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { changed, findJob, records } from '../shared/business/store.ts'
import type { Row } from '../shared/platform/database.ts'
import { onReturn } from '../shared/platform/page-person.ts'
import { showToast } from '../shared/ui/toast.ts'
import { loadWeek, loadWeekAgain } from './load.ts'

type JobChange = Row<'jobs'>

/** Follows the jobs live. */
export function followJobs(): void {
  onRows('technician-jobs', 'jobs', { INSERT: added, UPDATE: changedElsewhere }, () => void loadWeek())
  onReturn(loadWeekAgain)
}

/** Jobs that were made while the page was open. Their lines are written after them. */
const fresh = new Set<string>()

function added(row: JobChange): void {
  if (!isForMe(row)) return
  fresh.add(row.id)
  showToast('New job assigned!', 'success')
  void loadWeek()
}

function isForMe({ assigned_to, assigned_employee_ids }: JobChange): boolean {
  const me = myEmployee()?.id
  return me !== undefined && (!seesOnlyAssigned() || assigned_to === me || assigned_employee_ids.includes(me))
}

/** A row says nothing of the job's lines, money and customer, so that the whole job is read after it. */
function changedElsewhere(row: JobChange): void {
  const job = findJob(row.id)
  if (job) {
    const current = records.jobs.patch(row.id, followed(job, row))
    if (current) layOver(current, now())
    changed()
  }
  if (job || fresh.has(row.id)) readSoon(row.id)
}

const followed = (job: JobRecord, row: JobChange): Partial<JobRecord> => ({
  status: row.status || job.status,
  // Long notes come only with their own change.
  notes: 'notes' in row ? row.notes || '' : job.notes,
  droppedOffAt: row.dropped_off_at || null,
  pickedUpAt: row.picked_up_at || null,
  dropoffDate: row.dropoff_date || null,
  dropoffTime: row.dropoff_time || null,
})

/** One payment changes a job several times. */
const PAUSE_MS = 300
const waiting = new Map<string, ReturnType<typeof setTimeout>>()

function readSoon(id: string): void {
  clearTimeout(waiting.get(id))
  const read = () => {
    waiting.delete(id)
    refreshJob(id)
  }
  waiting.set(id, setTimeout(read, PAUSE_MS))
}
