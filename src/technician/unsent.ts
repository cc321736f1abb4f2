import { jobLine, type LogLine, telling } from '../shared/business/activity-log.ts'
import { BUSINESS_ID, db } from '../shared/business/backend.ts'
import { type Tick, tick } from '../shared/business/collections.ts'
import { layOverJobs, loadJob, storeStep } from '../shared/business/jobs.ts'
import { insertOnce, isForeign } from '../shared/business/new-rows.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { changed, findJob } from '../shared/business/store.ts'
import type { NewRow } from '../shared/platform/database.ts'
import { listsWritten, onListsRead, readLists } from '../shared/platform/device-lists.ts'
import { oneAtATime } from '../shared/platform/one-at-a-time.ts'
import { isRefusal } from '../shared/platform/refusals.ts'
import { changedRows, messageOf, overOthers, rowsOf } from '../shared/platform/rows.ts'
import { callFunction, FunctionError } from '../shared/platform/server-functions.ts'
import { normalizeStatus } from '../shared/rules/jobs/job-status.ts'
import { type Adjustment, withCharges } from '../shared/rules/money/asked.ts'
import { labelOf } from '../shared/rules/time/clock.ts'
import { shortDayLabel } from '../shared/rules/time/days.ts'
import * as TovrenaTZ from '../shared/rules/time/tz.ts'
import { newId } from '../shared/rules/values/new-id.ts'
import { joinNotes, knownSince } from '../shared/rules/values/notes.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { OwnList } from './own-list.ts'

/**
 * Writes that must not get lost where there is no signal. Each is kept on the device until the server has answered, and
 * can be sent any number of times: rows have ids made here, and a step is taken only from where it began.
 */
export type Write = StatusStep | NotesChange | Report | Tip | NewRows

interface Common {
  id: string
  jobId: string
  /** The line for the job's log, once the write is stored. */
  log?: string
  /** The write without which this one means nothing: it is dropped when that one is refused. */
  needs?: string
}

export interface StatusStep extends Common {
  kind: 'status'
  from: string
  to: string
  /** When it really happened. */
  start_time?: string
  end_time?: string
  /** The confirmation that the customer then gets, unless the job is started first. */
  to_confirm?: string
}

/** The notes as they were typed last. */
interface NotesChange extends Common {
  kind: 'notes'
  notes: string
  /** What may be stored without anybody else having written. */
  known?: string[]
}

/** Has the customer sent what the inspections found. */
interface Report extends Common {
  kind: 'report'
}

/** The first write of a tip makes its row, further ones change the amount. */
interface Tip extends Common {
  kind: 'tip'
  row: NewRow<'payments'> & { id: string }
}

type NewRows = { [T in Table]: Common & { kind: 'insert'; table: T; row: NewRow<T> & { id: string } } }[Table]
type Table = 'payments' | 'invoices' | 'invoice_payments'

export type Outcome = 'stored' | 'kept' | 'refused'

type Kept = Write & {
  about?: Pick<JobRecord, 'id' | 'jobNumber'> & {
    name?: string
    /** How the version before called its name. */
    service?: string
  }
  /** Every open tab sends what waits, and each would write the line. */
  logId?: string
  /** When it was done, in milliseconds. */
  at?: number
}

type Paid = Tip['row']

/** Money in somebody's hand that the office doesn't know of. `with` was to be stored after it, such as its receipt. */
export type RefusedMoney = Kept & { row: Paid; reason: string; with?: Kept[] }

const LIMIT_MS = 20_000

const unsent = new OwnList<Kept>('unsent')
const refused = new OwnList<RefusedMoney>('refused')
const outcomes = new Map<string, Outcome>()
/** A job that was asked for before these were stored still comes back without them. */
const stored: { write: Write; at: Tick }[] = []

layOverJobs(takeOver)

export const unsentWrites = (): readonly Write[] => unsent.entries

/** How many of them outlive the app. */
export const keptWrites = (): number => unsent.kept.length

/** It was taken all the same, so it stays here until the person has passed it on. */
export const refusedMoney = (): readonly RefusedMoney[] => refused.entries

export function passedOn(id: string): void {
  refused.keepOnly((entry) => entry.id !== id)
  changed()
}

/** For when the right to it is back. Under its id it is recorded once, and it counts as refused until there is an answer. */
export async function sendAgain({ reason, with: others = [], ...money }: RefusedMoney): Promise<Outcome> {
  for (const write of [money, ...others]) unsent.add(write)
  await sendUnsent()
  const { id } = money
  if (unsent.entries.some((entry) => entry.id === id)) {
    outcomes.set(id, 'kept')
    const job = findJob(money.jobId)
    if (job) takeOver(job, tick())
    passedOn(id)
  }
  return outcomeOf(id)
}

/** Answers "kept" when there was no answer: the write then goes out by itself later. A refusal was told. */
export async function send(write: Write): Promise<Outcome> {
  const job = findJob(write.jobId)
  unsent.add({
    ...(write.kind === 'notes' ? replaceNotes(write) : write),
    about: job && { id: job.id, jobNumber: job.jobNumber, name: job.name },
    logId: newId(),
    at: Date.now(),
  })
  if (job) takeOver(job, tick())
  changed()
  // The same press may send it again.
  outcomes.delete(write.id)
  await Promise.all([listsWritten().then(changed), sendUnsent()])
  return outcomeOf(write.id)
}

/** What has become of a write by now. */
export const outcomeOf = (id: string): Outcome => outcomes.get(id) ?? 'kept'

/** Of notes only the last ones go out. Those before them may have arrived all the same. */
function replaceNotes(write: NotesChange): NotesChange {
  const isBefore = isNotesOf(write.jobId)
  const before = unsent.entries.filter(isBefore).flatMap(({ known = [], notes }) => [...known, notes])
  unsent.keepOnly((entry) => !isBefore(entry))
  return { ...write, known: [...before, ...(write.known ?? [])] }
}

/** What was typed on meanwhile goes on from notes that are stored, wherever they stand among those of others. */
function goOnFrom({ jobId, notes }: NotesChange): void {
  const next = unsent.entries.find(isNotesOf(jobId))
  if (next) unsent.change({ ...next, known: knownSince(next.known ?? [], notes) })
}

const isNotesOf =
  (jobId: string) =>
  (entry: Write): entry is NotesChange & Kept =>
    entry.kind === 'notes' && entry.jobId === jobId

// Other tabs may have done something, or the device was slow to tell what it keeps.
onListsRead((isFirst) => {
  changed()
  if (isFirst) void sendUnsent()
})

/** One tab after the other, else each takes the other's steps for those of somebody else. One that sleeps holds up nobody. */
async function inTurnOfTabs(work: () => Promise<void>): Promise<void> {
  const locks = globalThis.navigator?.locks
  let isBegun = false
  const begin = async () => {
    isBegun = true
    await readLists()
    await work()
  }
  try {
    if (locks) return await locks.request('tovrena.unsent', { signal: AbortSignal.timeout(LIMIT_MS) }, begin)
  } catch (error) {
    if (isBegun) throw error
  }
  await work()
}

/** Sends what waits, in its order; what belongs to one job never overtakes. Never fails. */
export const sendUnsent = oneAtATime(() => inTurnOfTabs(sendAllOfIt))

async function sendAllOfIt(): Promise<void> {
  const stuck = new Set<string>()
  const written = new Set<string>()
  for (const { id } of unsent.entries) {
    // An earlier refusal may have taken it away.
    const write = unsent.entries.find((entry) => entry.id === id)
    if (!write || stuck.has(write.jobId)) continue
    const outcome = await deliver(write)
    if (outcome === 'kept') stuck.add(write.jobId)
    else written.add(write.jobId)
  }
  changed()
  // Nobody waits for it: the feed and the next reload bring the same.
  for (const jobId of written) loadJob(jobId).catch(() => undefined)
}

async function deliver(write: Kept): Promise<Outcome> {
  try {
    await answerOf(carryOut(write))
  } catch (error) {
    if (error instanceof NoAnswer) return 'kept'
    console.error('[unsent] refused:', write, error)
    const reason = messageOf(error)
    showToast(isMoney(write) ? `A payment was not saved: ${reason}` : reason, 'error')
    // What follows a step that was not taken leads nowhere.
    const follows = ({ kind, jobId }: Write) =>
      write.kind === 'status' && jobId === write.jobId && (kind === 'status' || kind === 'report')
    const dropped = new Set([write.id])
    for (const entry of unsent.entries) if (follows(entry) || dropped.has(entry.needs ?? '')) dropped.add(entry.id)
    for (const id of dropped) outcomes.set(id, 'refused')
    // Where another tab was as fast, that one has put it aside.
    const [isHere, ...others] = unsent.entries.filter(({ id }) => dropped.has(id))
    if (isHere && isMoney(write)) refuse(write, reason, others)
    unsent.keepOnly(({ id }) => !dropped.has(id))
    return 'refused'
  }
  stored.push({ write, at: tick() })
  unsent.keepOnly(({ id }) => id !== write.id)
  if (write.kind === 'notes') goOnFrom(write)
  if (isMoney(write)) passedOn(write.row.id)
  outcomes.set(write.id, 'stored')
  return 'stored'
}

function refuse(money: Kept & { row: Paid }, reason: string, others: Kept[]): void {
  const { id } = money.row
  refused.add({ ...money, id, reason, with: others })
  const job = findJob(money.jobId)
  if (job) job.payments = job.payments.filter((payment) => payment.id !== id)
}

const isMoney = (write: Kept): write is Kept & { row: Paid } =>
  write.kind === 'tip' || (write.kind === 'insert' && write.table === 'payments')

async function carryOut(write: Kept): Promise<unknown> {
  if (write.kind === 'status') {
    const { jobId, from, to, start_time, end_time, to_confirm, about } = write
    const job = { id: jobId, jobNumber: about?.jobNumber ?? '' }
    const columns = { status: to, start_time, end_time, to_confirm }
    return storeStep(job, from, { columns, lines: linesOf(write) }, answered)
  }
  if (write.kind === 'notes') return changeNotes(write)
  if (write.kind === 'tip') return setTip(write)
  return write.kind === 'report' ? sendReport(write) : insert(write)
}

function linesOf({ about, log, logId, at }: Kept): LogLine[] {
  if (!about || !log) return []
  return [jobLine({ ...about, name: about.name ?? about.service ?? '' }, log + whenDone(at), logId)]
}

const LATE_MS = 5 * 60_000

/** The log dates a line by its arrival. One that comes late says itself when it was. */
function whenDone(at = Date.now()): string {
  if (Date.now() - at < LATE_MS) return ''
  const { day, minutes } = TovrenaTZ.now(null, at)
  return ` (${day === TovrenaTZ.businessDay() ? '' : `${shortDayLabel(day)}, `}${labelOf(minutes)})`
}

/** For what may change again: a request that hung must not arrive after a newer one. */
const inTime = () => AbortSignal.timeout(LIMIT_MS)

async function changeNotes({ jobId, notes, known = [] }: NotesChange): Promise<void> {
  const signal = inTime()
  await overOthers(async () => {
    const stored = db.from('jobs').select('notes,version').eq('id', jobId)
    const [job] = rowsOf(answered(await stored.abortSignal(signal)))
    const joined = job ? joinNotes(known, notes, job.notes ?? '') : notes
    const change = db.from('jobs').update({ notes: joined || null, ...(job && { version: job.version }) })
    await changedRows(Promise.resolve(answered(await change.eq('id', jobId).select('id').abortSignal(signal))))
  })
}

async function sendReport({ id, jobId }: Report): Promise<void> {
  const call = callFunction(
    db,
    'inspection-report',
    { action: 'send', id, jobId },
    { fallback: 'try again from the office' },
  )
  const { sentTo } = await call.catch((error) => {
    throw error instanceof FunctionError ? new Error(`Inspection report not sent: ${error.message}`) : new NoAnswer()
  })
  if (typeof sentTo !== 'string') throw new NoAnswer()
  showToast(`Inspection report sent to ${sentTo}`, 'success')
}

async function setTip(write: Tip & Kept): Promise<void> {
  const { row } = write
  if (await insert({ ...write, kind: 'insert', table: 'payments' })) return
  const change = telling(db.from('payments').update({ amount: row.amount }), ...linesOf(write))
  await changedRows(Promise.resolve(answered(await change.eq('id', row.id).select('id').abortSignal(inTime()))))
}

/** Answers whether the row is a new one. */
async function insert(write: NewRows & Kept): Promise<boolean> {
  // The table and its row belong together, which the client's types can't follow.
  const { table, row } = write as { table: 'payments'; row: NewRow<'payments'> }
  const answer = await telling(db.from(table).insert(row), ...linesOf(write))
  if (isForeign(answer)) throw new NoAnswer()
  return insertOnce(Promise.resolve(answered(answer)))
}

class NoAnswer extends Error {}

function answered<Answer extends { status: number; error: unknown }>(answer: Answer): Answer {
  if (answer.error && !isRefusal(answer)) throw new NoAnswer()
  return answer
}

/** With a weak signal a request may hang for minutes. */
function answerOf(work: Promise<unknown>): Promise<unknown> {
  const silence = new Promise<never>((_, reject) => setTimeout(reject, LIMIT_MS, new NoAnswer()))
  return Promise.race([work, silence])
}

/** A job is as this device has left it, unless it moved on elsewhere. */
function takeOver(job: JobRecord, asked: Tick): void {
  const answered = stored.filter(({ at }) => at > asked).map(({ write }) => write)
  for (const write of [...answered, ...unsent.entries]) {
    if (write.jobId !== job.id) continue
    if (write.kind === 'notes') job.notes = write.notes
    if (write.kind === 'insert' && write.table === 'invoices') addCharges(job, write.row.adjustments as Adjustment[])
    if (write.kind !== 'status' || normalizeStatus(job.status) !== normalizeStatus(write.from)) continue
    job.status = write.to
    job.startTime = write.start_time ?? job.startTime
    job.endTime = write.end_time ?? job.endTime
  }
}

/** What a receipt names is owed from then on, as the database has it once the receipt is there. */
function addCharges(job: JobRecord, adjustments: readonly Adjustment[] = []): void {
  // Those without an id can't be told from the ones that the job has.
  const named = new Map(adjustments.flatMap((charge) => (charge.id ? [[charge.id, charge] as const] : [])))
  if (!named.size) return
  const { total } = withCharges(job, [...named.values()])
  const added = [...named].map(([id, { description, amount }]) => ({
    id,
    business_id: BUSINESS_ID,
    created_at: new Date().toISOString(),
    job_id: job.id,
    kind: 'site' as const,
    name: description,
    mode: 'fixed' as const,
    value: amount,
    amount,
  }))
  job.charges = [...job.charges.filter(({ id }) => !named.has(id)), ...added.filter(({ amount }) => amount > 0)]
  job.total = total
}
