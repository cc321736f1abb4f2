import type { RowChange } from '../platform/database.ts'
import { InTurn } from '../platform/in-turn.ts'
import { changedRows, rowsOf } from '../platform/rows.ts'
import { timeSlots } from '../rules/prefs.ts'
import { showToast } from '../ui/toast.ts'
import { db } from './backend.ts'
import { type Moment, now } from './collections.ts'
import { myEmployee, seesOnlyAssigned } from './person.ts'
import { currentPrefs } from './preferences.ts'
import { type CustomerRecord, customerFromRow } from './records/customer.ts'
import { fillFromCustomer, type JobRecord, type JobRow, mapJobRow, WHOLE_JOB_COLUMNS } from './records/job.ts'
import { ShownAhead } from './shown-ahead.ts'
import { changed, findCustomer, JOBS, records } from './store.ts'

/** Reading and writing jobs. Every screen sees the job that the database has, with its lines and its money. */

type LayOver = (job: JobRecord, asked: Moment) => void
const known: LayOver[] = []

/** For what this device knows of jobs before the database does: it is laid over every job that is read. */
export function layOverJobs(lay: LayOver): void {
  known.push(lay)
}

export function layOver(job: JobRecord, asked: Moment): void {
  for (const lay of known) lay(job, asked)
}

/** The records of rows, apart from their customers, who come with them or are on the page already. */
export function jobsFromRows(rows: readonly JobRow[], asked: Moment): JobRecord[] {
  records.customers.take(
    rows.flatMap(({ customers }) => (customers ? customerFromRow(customers) : [])),
    asked,
  )
  const firstSlot = timeSlots(currentPrefs.cal.hours)[0] ?? ''
  return rows.map((row) => {
    const job = mapJobRow(row, firstSlot)
    fillFromCustomer(job, findCustomer(job.customerId))
    layOver(job, asked)
    return job
  })
}

/** Jobs show what their customers' records say; for after those were read or changed. */
export function refillFromCustomers(): void {
  for (const job of JOBS) fillFromCustomer(job, findCustomer(job.customerId))
}

export function refillFromCustomer(customer: CustomerRecord): void {
  for (const job of JOBS) if (job.customerId === customer.id) fillFromCustomer(job, customer)
}

/** Whether the job is in the person's working set. */
export function isMine(job: JobRecord): boolean {
  return !seesOnlyAssigned() || job.assignedEmployeeIds.includes(myEmployee()?.id ?? '')
}

export class JobIsGone extends Error {}

/** Reads one job anew. */
export async function loadJob(id: string): Promise<JobRecord> {
  const asked = now()
  // The embedded rows make the client's own types too deep to follow.
  const rows = rowsOf(await db.from('jobs').select(WHOLE_JOB_COLUMNS).eq('id', id)) as unknown as JobRow[]
  const [read] = jobsFromRows(rows, asked)
  if (!read) {
    records.jobs.remove(id)
    changed()
    throw new JobIsGone('This job does not exist any more, or you may not see it.')
  }
  const [job] = isMine(read) ? records.jobs.take([read], asked) : [read]
  changed()
  return job ?? read
}

const turns = new InTurn<string>()

/**
 * Every write of a job goes through here: one after the other, and what the page shows of the job holds meanwhile. After
 * the last one the job is read again. A refusal is thrown; a write that succeeded stays one, also when the job can't be
 * read afterwards.
 */
export async function writeJob<Answer>(id: string, send: () => PromiseLike<Answer>): Promise<Answer> {
  const answer = await records.jobs
    .write(id, () => turns.run(id, async () => send()))
    .catch((error) => {
      // It may be stored all the same, or the job is not what the page took it for.
      loadJob(id).catch(() => undefined)
      throw error
    })
  if (!turns.isBusy(id)) {
    await loadJob(id).catch((error) => {
      console.error('[jobs] saved, but not read again:', error)
      showToast('Saved. Reload to see it.')
    })
  }
  return answer
}

const ahead = new ShownAhead<JobRecord>((job, fields) => {
  Object.assign(job, fields)
  changed()
})

/**
 * Changes columns of a job. `shown` is what the page says of it at once; it goes back when the change is refused, unless
 * something else was chosen meanwhile.
 */
export function changeJob(job: JobRecord, columns: RowChange<'jobs'>, shown: Partial<JobRecord> = {}): Promise<void> {
  return ahead.whileWriting(job, shown, (isStored) =>
    writeJob(job.id, async () => {
      await changedRows(db.from('jobs').update(columns).eq('id', job.id).select('id'))
      isStored()
    }),
  )
}
