import * as answers from '../shared/business/answers.ts'
import { isMine, JobIsGone, jobsFromRows, loadJob, takeTheirCustomers } from '../shared/business/jobs.ts'
import { canDo, myEmployee } from '../shared/business/person.ts'
import { loadBusinessPrefs } from '../shared/business/preferences.ts'
import * as reads from '../shared/business/reads.ts'
import { type CalendarEvent, type EventRow, eventFromRow } from '../shared/business/records/event.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { changed, dataState, EMPLOYEES, findJob, records } from '../shared/business/store.ts'
import { askAgain } from '../shared/platform/ask-again.ts'
import { oneAtATime } from '../shared/platform/one-at-a-time.ts'
import { within } from '../shared/platform/within.ts'
import { dayOfDate } from '../shared/rules/time/days.ts'
import { sameAddress } from '../shared/sign-in/account.ts'
import { showToast } from '../shared/ui/layers/toast.ts'
import { dayWindow, deviceToday } from './day.ts'
import { isFromLastNight } from './schedule/order.ts'
import { sendUnsent } from './unsent.ts'

/** Fills the app's memory: the person's jobs and events of the coming days, and what working on them takes. */

export { loadJob }

const NO_JOBS = 'Could not load your jobs. Check your connection and try again.'
const NO_EVENTS = 'Could not load your calendar events. Check your connection and try again.'

/** In the order in which they are needed: browsers send only a few questions at once. */
function ask() {
  const { first, last } = dayWindow()
  return {
    jobs: inTime(reads.readWholeJobs(first, last)),
    employees: inTime(reads.readEmployees()),
    events: inTime(reads.readEventsBetween(first, last)),
    shops: inTime(reads.readShops()),
  }
}

type Asked = ReturnType<typeof ask>

let early: { email: string; asked: Asked } | null = null

/** Asks ahead of the first load, in the name of the person who is about to enter. */
export function askEarly(email: string): Asked {
  void loadBusinessPrefs()
  if (early?.email !== email) early = { email, asked: ask() }
  return early.asked
}

/** With a weak signal an answer may stay out for minutes; then people had better try again. */
const LIMIT_MS = 45_000

function inTime<T>(read: Promise<reads.Outcome<T>>): Promise<reads.Outcome<T>> {
  const silence: reads.Outcome<T> = { asked: 0, rows: null, error: new Error('no answer') }
  return Promise.race([read, new Promise<typeof silence>((resolve) => setTimeout(resolve, LIMIT_MS, silence))])
}

/** Who has this address among the active people of the business. */
export async function findPerson(email: string) {
  const employees = await askEarly(email).employees
  if (!employees.rows) {
    early = null
    throw employees.error
  }
  await loadBusinessPrefs()
  answers.takeEmployees(employees.rows, employees.asked)
  return EMPLOYEES.find((person) => person.active && sameAddress(person.email, email))
}

const held = new Map<symbol, string>()

/** Keeps a job here through reloads that don't bring it, until the returned function is called. */
export function hold(jobId: string): () => void {
  const key = Symbol()
  held.set(key, jobId)
  return () => held.delete(key)
}

let tellReady: () => void
/** Settled once the first load has ended, well or not. */
export const dataReady = new Promise<void>((resolve) => {
  tellReady = resolve
})

/** Jobs and events have come once: from then on changes bring what is new. */
let isWhole = false
let isTold = false

/** Reads the coming days anew. Never fails: what was known stays, and the person is told. */
export const loadWeek: () => Promise<void> = oneAtATime(async () => {
  const isFirst = dataState.now !== 'ready'
  if (isFirst) setState('loading')
  // Before the read, so that it finds the jobs where the person left them; without a signal nothing is waited for.
  if (!isFirst) await sendUnsent()
  const asked = early?.asked ?? ask()
  early = null
  await within(LIMIT_MS, loadBusinessPrefs)
  await answers.take('employees', asked.employees, answers.takeEmployees)
  await answers.take('shops', asked.shops, (rows, at) => records.shops.replace(rows, at))
  const noEvents = await answers.take('events', asked.events, takeEvents)
  const noJobs = await answers.take('jobs', inTime(asked.jobs.then(withHeldJobs)), takeJobs)
  setState(noJobs && isFirst ? 'failed' : 'ready')
  tellReady()
  if (isFirst) void sendUnsent()
  const missed = (noJobs && NO_JOBS) || (noEvents && NO_EVENTS)
  isWhole ||= !missed
  if (!isWhole) askAgain(null, loadWeek)
  // Without a network the page says so all the time.
  if (missed && !isTold && navigator.onLine) showToast(missed, 'error')
  isTold = Boolean(missed) && navigator.onLine
})

function takeJobs(rows: Parameters<typeof jobsFromRows>[0], asked: number): void {
  const jobs = canDo('jobs', 'view') ? jobsFromRows(rows, asked) : []
  const isOver = (job: JobRecord) => !job.undated && job.date < deviceToday() && !isFromLastNight(job, deviceToday())
  records.jobs.replace(
    jobs.filter((job) => isMine(job) && !isOver(job)),
    asked,
  )
}

/** A job that is held and was not answered is read by itself; it then goes only if it is gone or somebody else's. */
async function withHeldJobs(outcome: Awaited<Asked['jobs']>): Promise<Awaited<Asked['jobs']>> {
  if (!outcome.rows) return outcome
  const missing = new Set([...held.values()].filter((id) => findJob(id) && !outcome.rows.some((row) => row.id === id)))
  try {
    await Promise.all([...missing].map(readHeld))
    return outcome
  } catch (error) {
    return { ...outcome, rows: null, error }
  }
}

async function readHeld(id: string): Promise<void> {
  await loadJob(id).catch((error) => {
    if (!(error instanceof JobIsGone)) throw error
  })
}

function takeEvents(rows: EventRow[], asked: number): void {
  takeTheirCustomers(rows, asked)
  records.events.replace(rows.filter(eventIsMine).map(eventFromRow), asked)
}

/** Of jobs and events that changed: whether they are the person's and in the coming days, or on the page already. */
export function isShownJob(job: JobRecord): boolean {
  const { first, last } = dayWindow()
  const day = job.undated ? '' : dayOfDate(job.date)
  const isInDays = (day >= first && day <= last) || (!job.undated && isFromLastNight(job, deviceToday()))
  return isMine(job) && (isInDays || findJob(job.id) !== undefined)
}

export function isShownEvent({ id, row, date, endDate }: CalendarEvent): boolean {
  const { first, last } = dayWindow()
  const isInDays = dayOfDate(date) <= last && dayOfDate(endDate) >= first
  return eventIsMine(row) && (isInDays || records.events.get(id) !== undefined)
}

/** An event that names nobody is for the whole team, unless it is private. */
export function eventIsMine({ employee_ids, is_private }: EventRow): boolean {
  return employee_ids?.length ? employee_ids.includes(myEmployee()?.id ?? '') : !is_private
}

function setState(now: typeof dataState.now): void {
  // There is no further rest to come: these days are all that this app shows.
  Object.assign(dataState, { now, all: 'ready' })
  changed()
}
