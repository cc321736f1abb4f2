import * as answers from '../../shared/business/answers.ts'
import { readCustomers } from '../../shared/business/customers.ts'
import { readEstimates } from '../../shared/business/estimates.ts'
import { followRecords } from '../../shared/business/followed-records.ts'
import { loadJobs } from '../../shared/business/jobs.ts'
import { loadBusinessPrefs } from '../../shared/business/preferences.ts'
import * as reads from '../../shared/business/reads.ts'
import { changed, dataState, records, SHOP_PREFS } from '../../shared/business/store.ts'
import { deviceToday } from '../../shared/business/today.ts'
import { loadUnreadComments } from '../../shared/business/unread-comments.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { oneAtATime } from '../../shared/platform/one-at-a-time.ts'
import { pause } from '../../shared/platform/pause.ts'
import { datePlusDays, dayOfDate } from '../../shared/rules/time/days.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { whenEntered } from './entry.ts'
import { refreshSettings, settingsRow } from './settings-row.ts'

/**
 * Fills the console's memory. The days around today come first, which is what people look at; all other jobs and the
 * customers follow while they do. What was known stays where a read fails.
 */

const DAYS_BEFORE = 14
const DAYS_AFTER = 45

/** The days whose jobs are there first. */
export const firstDays = () => ({
  start: datePlusDays(deviceToday(), -DAYS_BEFORE),
  end: datePlusDays(deviceToday(), DAYS_AFTER),
})

/** In the order in which they are needed: browsers send only a few questions at once. */
const askForLists = () => ({
  employees: reads.readEmployees(),
  events: reads.readEvents(),
  shops: reads.readShops(),
  catalog: reads.readCatalog(),
  bookings: reads.readBookings(),
})

type Lists = ReturnType<typeof askForLists>

/** What a calendar can't be drawn without. */
const takePeopleAndEvents = async (asked: Lists) => [
  await answers.take('employees', asked.employees, answers.takeEmployees),
  await answers.take('events', asked.events, answers.takeEvents),
]

const takeOthers = async (asked: Lists) => [
  await answers.take('shops', asked.shops, (rows, at) => records.shops.replace(rows, at)),
  ...(await answers.takeCatalog(asked.catalog)),
  await answers.take('bookings', asked.bookings, answers.takeBookings),
]

function askForFirstDays() {
  const { start, end } = firstDays()
  return { jobs: reads.readJobsBetween(dayOfDate(start), dayOfDate(end)), lists: askForLists() }
}

let early: ({ email: string } & ReturnType<typeof askForFirstDays>) | null = null

/** Asks ahead of the first load, in the name of the person who is about to enter. */
export function askEarly(email: string): void {
  void loadBusinessPrefs()
  if (early?.email !== email) early = { email, ...askForFirstDays() }
}

/** Forgets answers that led nowhere. */
export function forgetEarly(): void {
  early = null
}

/** The team alone. Sign-in needs it to know who the person is. */
export async function loadEmployees(): Promise<void> {
  const { rows, error, asked } = await (early?.lists.employees ?? reads.readEmployees())
  if (!rows) throw error
  answers.takeEmployees(rows, asked)
}

/** Whether people, events and the other short lists came with the first days. */
let hasLists = false

const isReady = () => dataState.now === 'ready'

/** Reads everything anew. Never fails. The first time it is done as soon as there is something to work with. */
export async function loadAllData(): Promise<void> {
  if (isReady()) return loadEverything()
  await loadFirstDays()
  await pause()
  if (isReady()) void loadEverything()
}

const loadFirstDays = oneAtATime(async () => {
  if (isReady()) return
  setState({ now: 'loading' })
  const asked = early ?? askForFirstDays()
  early = null
  await loadBusinessPrefs()
  const missed = await takePeopleAndEvents(asked.lists)
  const noJobs = await answers.take('jobs', asked.jobs, answers.takeJobs)
  setState({ now: noJobs ? 'failed' : 'ready' })
  if (noJobs) askAgain(null, loadAllData)
  await pause()
  missed.push(...(await takeOthers(asked.lists)))
  hasLists = !missed.some(Boolean)
  changed()
  // With nothing to show, the page itself says so.
  if (!noJobs) tellMissed(missed)
  void loadUnreadComments()
})

const loadEverything = oneAtATime(async () => {
  const reload = dataState.all === 'ready'
  if (!reload) setState({ all: 'loading' })
  const customers = reads.readAllCustomers()
  const jobs = reads.readJobs()
  const proposals = reads.readProposals()
  const travelFee = reads.readTravelFee()
  const lists = reload || !hasLists ? askForLists() : null
  if (lists) await loadBusinessPrefs()
  const missed = [
    ...(lists ? [...(await takePeopleAndEvents(lists)), ...(await takeOthers(lists))] : []),
    await answers.take('customers', customers, answers.takeCustomers),
    await answers.take('jobs', jobs, answers.takeAllJobs),
    await answers.take('proposals', proposals, answers.takeProposals),
    await answers.take('travel fee', travelFee, ([row]) => {
      SHOP_PREFS.travel_fee_default = row?.travel_fee_default ?? null
    }),
  ]
  tellMissed(missed)
  if (lists) hasLists ||= !missed.some(Boolean)
  setState(reload ? {} : { all: missed.some(Boolean) ? 'failed' : 'ready' })
  void answers.extendEvents()
})

/** Reads what others changed, for people who don't want to wait until the page hears of it. */
export let readChanges: () => Promise<void> = loadAllData

// What colleagues, customers and the phones do shows on open pages too.
whenEntered(() => {
  readChanges = followRecords({
    jobs: (ids) => loadJobs(ids),
    events: (ids) => answers.readEventsAgain(ids),
    customers: readCustomers,
    bookings: answers.readBookingsAgain,
    proposals: readEstimates,
    // Only the Owner has read the row itself.
    ...answers.listsToFollow(loadAllData, () => (settingsRow.now ? refreshSettings() : answers.readSettingsAgain())),
  })
})

// What could not be read without a network follows once there is one.
window.addEventListener('online', () => {
  if (dataState.now === 'failed' || dataState.all === 'failed') void loadAllData()
})

function tellMissed(missed: (string | null)[]): void {
  if (missed.some(Boolean)) showToast(answers.UNREACHABLE, 'error')
}

function setState(state: Partial<typeof dataState>): void {
  Object.assign(dataState, state)
  changed()
}
