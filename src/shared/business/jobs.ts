import type { RowChange } from '../platform/database.ts'
import { isUndone } from '../platform/refusals.ts'
import { changedRows, NothingChanged, overOthers, readIn, rowsOf, writeChanges } from '../platform/rows.ts'
import { normalizeStatus, statusLabel } from '../rules/jobs/job-status.ts'
import { timeSlots } from '../rules/settings/prefs.ts'
import { listChange } from '../rules/values/followers.ts'
import { type LogLine, telling } from './activity-log.ts'
import { db } from './backend.ts'
import { type Tick, tick } from './collections.ts'
import { peopleOn } from './job-view.ts'
import { myEmployee, seesOnlyAssigned } from './person.ts'
import { currentPrefs } from './preferences.ts'
import { type CustomerRecord, type CustomerRow, customerFromRow } from './records/customer.ts'
import { fillFromCustomer, type JobRecord, type JobRow, mapJobRow, WHOLE_JOB_COLUMNS } from './records/job.ts'
import { ShownAhead } from './shown-ahead.ts'
import { changed, findCustomer, findJob, JOBS, records } from './store.ts'
import { isStored } from './stored.ts'
import { Writes } from './writes.ts'

/** Reading and writing jobs. Every screen sees the job that the database has, with its lines and its money. */

type LayOver = (job: JobRecord, asked: Tick) => void
const known: LayOver[] = []

/** For what this device knows of jobs before the database does: it is laid over every job that is read. */
export function layOverJobs(lay: LayOver): void {
  known.push(lay)
}

function layOver(job: JobRecord, asked: Tick): void {
  for (const lay of known) lay(job, asked)
}

/** The customers who come with the rows of jobs or events. */
export function takeTheirCustomers(rows: readonly { customers?: CustomerRow | null }[], asked: Tick): void {
  records.customers.take(
    rows.flatMap(({ customers }) => (customers ? customerFromRow(customers) : [])),
    asked,
  )
}

/** The records of rows, apart from their customers, who come with them or are on the page already. */
export function jobsFromRows(rows: readonly JobRow[], asked: Tick): JobRecord[] {
  takeTheirCustomers(rows, asked)
  const firstSlot = timeSlots(currentPrefs.cal.hours)[0] ?? ''
  return rows.map((row) => {
    const job = mapJobRow(row, firstSlot)
    fillFromCustomer(job, findCustomer(job.customerId))
    layOver(job, asked)
    return job
  })
}

/** Jobs show what their customers' records say; for after those were read or changed. */
export function refillFromCustomers(customers: readonly CustomerRecord[]): void {
  const read = new Map(customers.map((customer) => [customer.id, customer]))
  for (const job of JOBS) fillFromCustomer(job, read.get(job.customerId ?? ''))
}

/** Whether the job is in the person's working set. */
export function isMine(job: JobRecord): boolean {
  return !seesOnlyAssigned() || job.assignedEmployeeIds.includes(myEmployee()?.id ?? '')
}

export class JobIsGone extends Error {}

/** What was stored already must not wait for minutes to be told, where the signal is weak. */
const LIMIT_MS = 20_000

const GONE = 'This job does not exist any more, or you may not see it.'

async function readJobs(ids: readonly string[], asked: Tick): Promise<JobRecord[]> {
  const limit = AbortSignal.timeout(LIMIT_MS)
  const read = (group: string[]) => db.from('jobs').select(WHOLE_JOB_COLUMNS).in('id', group).abortSignal(limit)
  // The embedded rows make the client's own types too deep to follow.
  return jobsFromRows((await readIn(ids, read)) as unknown as JobRow[], asked)
}

/** Reads jobs anew and answers with them. Those that are gone, or that the page has no use for, leave it. */
export async function loadJobs(ids: readonly string[], isWanted = isMine): Promise<JobRecord[]> {
  const asked = tick()
  const read = await readJobs(ids, asked)
  records.jobs.takeOf(ids, read.filter(isWanted), asked)
  changed()
  return read.map((job) => findJob(job.id) ?? job)
}

export async function loadJob(id: string): Promise<JobRecord> {
  const [job] = await loadJobs([id])
  if (!job) throw new JobIsGone(GONE)
  return job
}

/** For a job that somebody else may have changed meanwhile. What is known stays where it can't be read. */
export function refreshJob(id: string): void {
  loadJob(id).catch((error) => console.warn('[jobs] not read anew:', error))
}

/** After a write the job may be somebody else's, and then it has left the page: that is no failure. */
async function readAgain(id: string): Promise<JobRecord | undefined> {
  try {
    return await loadJob(id)
  } catch (error) {
    if (!(error instanceof JobIsGone)) throw error
    return undefined
  }
}

const writes = new Writes(records.jobs, readAgain)

/** Every write of a job goes through here. `find` tells from the job whether a write without an answer was stored. */
export const writeJob = <Answer>(
  id: string,
  send: () => PromiseLike<Answer>,
  find?: (job: JobRecord | undefined) => Answer | undefined | Promise<Answer | undefined>,
) => writes.run(id, send, find)

const ahead = new ShownAhead<JobRecord>((job, fields) => {
  Object.assign(job, fields)
  changed()
})

interface JobChange {
  columns: RowChange<'jobs'>
  /** What the job's activity says of it. */
  lines?: LogLine[]
}

/**
 * Changes columns of a job. `shown` is what the page says of it at once; it goes back when the change is refused, unless
 * something else was chosen meanwhile.
 */
export async function changeJob(
  job: JobRecord,
  { columns, lines = [] }: JobChange,
  shown: Partial<JobRecord> = {},
): Promise<void> {
  const { id } = job
  await ahead.whileWriting(job, shown, (nowStored) =>
    writeJob(
      id,
      async () => {
        await changedRows(
          telling(db.from('jobs').update(columns), ...lines)
            .eq('id', id)
            .select('id'),
        )
        nowStored()
        return true
      },
      () => isStored('jobs', id, columns),
    ),
  )
}

/**
 * For a change that builds on what the job holds: it is worked out when its turn comes, from the job as it is then. Answers
 * with the change, or with nothing where there was none.
 */
export function changeStoredJob<Change extends JobChange>(
  id: string,
  change: (now: JobRecord) => Change | null,
): Promise<Change | null> {
  const write = async () => {
    const [stored] = await readJobs([id], tick())
    if (!stored) throw new JobIsGone(GONE)
    const { version } = stored
    const wanted = change(stored)
    const update = (columns: RowChange<'jobs'>) =>
      telling(db.from('jobs').update({ ...columns, version }), ...(wanted?.lines ?? []))
    sent = wanted ?? undefined
    if (wanted) await writeChanges(wanted.columns, (columns) => update(columns).eq('id', id).select('id'))
    return wanted
  }
  let sent: Change | undefined
  return writeJob(
    id,
    () => overOthers(write),
    async () => sent && (await isStored('jobs', id, sent.columns)) && sent,
  )
}

/** Somebody took the job to another status meanwhile. */
export class JobMovedOn extends Error {}

interface Step extends JobChange {
  columns: RowChange<'jobs'> & { status: string }
}

/**
 * Stores a step from one status to the next, unless the job moved on elsewhere: a completed job would be worked on again.
 * `look` sees each answer before it is used.
 */
export async function storeStep(
  { id, jobNumber }: { id: string; jobNumber: string },
  from: string,
  { columns, lines = [] }: Step,
  look: <Answer extends { status: number; error: unknown }>(answer: Answer) => Answer = (answer) => answer,
): Promise<void> {
  const update = telling(db.from('jobs').update(columns), ...lines)
  const step = update.eq('id', id).eq('status', normalizeStatus(from)).select('id')
  const first = look(await step)
  // Only the answer may have been lost: a step is taken once, however often it is sent.
  const isLost = Boolean(first.error) && !isUndone(first.error)
  if (rowsOf(isLost ? look(await step) : first).length) return
  const [job] = rowsOf(look(await db.from('jobs').select('status').eq('id', id)))
  if (job?.status === columns.status) return
  if (job?.status === normalizeStatus(from)) throw new NothingChanged()
  const found = job ? `is ${statusLabel(job.status)} now` : 'is no longer yours'
  throw new JobMovedOn(`Job #${jobNumber} ${found}, so “${statusLabel(columns.status)}” was not saved.`)
}

/** Takes a job to another status from the one that the person saw. */
export async function moveJob(job: JobRecord, from: string, step: Step): Promise<void> {
  const { status } = step.columns
  await ahead.whileWriting(job, { status }, (nowStored) =>
    writeJob(
      job.id,
      async () => {
        await storeStep(job, from, step)
        nowStored()
        return true
      },
      // The page's own record shows the step ahead, as long as others of its writes are under way.
      () => isStored('jobs', job.id, { status }),
    ),
  )
}

/**
 * Gives a job to the people who were added and takes it from those who were removed; whom others chose meanwhile stays.
 * Whoever sees only their own jobs may lose it by that.
 */
export async function assignJob(
  job: JobRecord,
  people: string[],
  { added, removed } = listChange(job.assignedEmployeeIds, people),
  line?: LogLine,
): Promise<void> {
  const { id } = job
  // Whoever left the team would be back on it if they returned.
  const left = job.assignedEmployeeIds.filter((person) => !peopleOn(job).includes(person))
  const change = { p_job: id, p_add: added, p_remove: [...removed, ...left] }
  const isAssigned = ({ assignedEmployeeIds: now }: JobRecord) =>
    added.every((person) => now.includes(person)) && !removed.some((person) => now.includes(person))
  /** Whoever gave away their own job can't see it any more. */
  const isGivenAway = () => removed.includes(myEmployee()?.id ?? '')
  await ahead.whileWriting(job, { assignedEmployeeIds: people }, (nowStored) =>
    writeJob(
      id,
      async () => {
        await telling(db.rpc('job_assign', change), line).throwOnError()
        nowStored()
        return true
      },
      async () => {
        const [now] = await readJobs([id], tick())
        return (now ? isAssigned(now) : isGivenAway()) || undefined
      },
    ),
  )
}
