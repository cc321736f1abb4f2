import { APP_CONFIG, type ConfigAddon, type ConfigService, takeSettings } from '../platform/config.ts'
import type { Row } from '../platform/database.ts'
import { latest } from '../platform/latest.ts'
import { pause } from '../platform/pause.ts'
import { readIn } from '../platform/rows.ts'
import { catalogOf } from '../rules/catalog/catalog-index.ts'
import { vehicleTypes } from '../rules/catalog/catalog-names.ts'
import { activeRows } from '../rules/catalog/packages.ts'
import type { EditableRole } from '../rules/settings/permissions.ts'
import { showToast } from '../ui/layers/toast.ts'
import { BUSINESS_ID, db } from './backend.ts'
import { type Records, replaceAll, type Tick, tick } from './collections.ts'
import { isMine, jobsFromRows, takeTheirCustomers } from './jobs.ts'
import { canDo, currentRole, isOwnerRole } from './person.ts'
import { currentPrefs, storePrefs } from './preferences.ts'
import { type Outcome, readCatalog, readEmployees, readEvents, readProposals, readShops } from './reads.ts'
import { mapBookingRow } from './records/booking.ts'
import { type CustomerRow, customerFromRow } from './records/customer.ts'
import { employeeFromRow } from './records/employee.ts'
import { proposalFromRow } from './records/estimate.ts'
import { type CalendarEvent, EVENT_AND_CUSTOMER_COLUMNS, type EventRow, eventFromRow } from './records/event.ts'
import { fillFromCustomer, type JobRecord, type JobRow } from './records/job.ts'
import * as store from './store.ts'

/** How the answers of the back end become what the page knows. */

export const UNREACHABLE = 'Could not reach the database — showing local data.'

/** Uses the rows of a read. A failed one leaves what was known and answers with its name, for the person to be told. */
export async function take<T>(
  name: string,
  read: Promise<Outcome<T>>,
  use: (rows: T[], asked: Tick) => void | Promise<void>,
): Promise<string | null> {
  const { rows, error, asked } = await read
  if (rows) {
    await use(rows, asked)
    return null
  }
  console.error(`[Supabase] Failed to load ${name}:`, error)
  return name
}

export function takeEmployees(rows: Row<'employees'>[], asked: Tick): void {
  store.records.employees.replace(rows.map(employeeFromRow), asked)
}

const ROWS_AT_ONCE = 50
const LONG_MS = 8

/** Works through thousands of rows in portions, and pauses before it keeps the page from answering. */
async function inPortions<T>(rows: readonly T[], use: (portion: T[]) => void): Promise<void> {
  let paused = Number.NEGATIVE_INFINITY
  for (let at = 0; at < rows.length; at += ROWS_AT_ONCE) {
    if (performance.now() - paused > LONG_MS) {
      await pause()
      paused = performance.now()
    }
    use(rows.slice(at, at + ROWS_AT_ONCE))
  }
  await pause()
}

async function replaceInPortions<Record extends { id: string }, T>(
  records: Records<Record>,
  rows: readonly T[],
  recordsOf: (portion: T[]) => Record[],
  asked: Tick,
): Promise<void> {
  const answer = records.replacement(asked)
  await inPortions(rows, (portion) => answer.add(recordsOf(portion)))
  answer.finish()
  await pause()
}

/** The jobs that the person works with. */
const myJobsFromRows = (rows: readonly JobRow[], asked: Tick) =>
  canDo('jobs', 'view') ? jobsFromRows(rows, asked).filter(isMine) : []

/** Some of the jobs; the others stay. */
export async function takeJobs(rows: readonly JobRow[], asked: Tick): Promise<void> {
  const jobs: JobRecord[] = []
  await inPortions(rows, (portion) => jobs.push(...myJobsFromRows(portion, asked)))
  store.records.jobs.take(jobs, asked)
}

export const takeAllJobs = (rows: readonly JobRow[], asked: Tick): Promise<void> =>
  replaceInPortions(store.records.jobs, rows, (portion) => myJobsFromRows(portion, asked), asked)

/** Requests are never deleted, so a part of them is as good as all. */
export function takeBookings(rows: Row<'bookings'>[], asked: Tick): void {
  store.records.bookings.take(rows.map(mapBookingRow), asked)
}

export function takeEvents(rows: Row<'events'>[], asked: Tick): void {
  store.records.events.replace(isOwnerRole() || canDo('events', 'view') ? rows.map(eventFromRow) : [], asked)
}

export async function takeCustomers(rows: readonly CustomerRow[], asked: Tick): Promise<void> {
  await replaceInPortions(store.records.customers, rows, (portion) => portion.map(customerFromRow), asked)
  await inPortions([...store.JOBS], (jobs) => {
    for (const job of jobs) fillFromCustomer(job, store.findCustomer(job.customerId))
  })
  // All jobs may take seconds longer.
  store.changed()
}

export function takeProposals(rows: Row<'proposals'>[], asked: Tick): void {
  store.records.proposals.replace(canDo('proposals', 'view') ? rows.map(proposalFromRow) : [], asked)
}

const listVehicleTypes = () =>
  replaceAll(store.VEHICLE_TYPES, vehicleTypes(APP_CONFIG.settings?.vehicle_types, store.CATALOG_SERVICES))

/** For a list that is replaced as a whole: an answer that comes late must not bring back what a newer one replaced. */
function newestOf<T>(list: T[]) {
  let since: Tick = 0
  return (rows: readonly T[], asked: Tick) => {
    if (asked < since) return
    since = asked
    replaceAll(list, rows)
  }
}

const takeServices = newestOf(store.CATALOG_SERVICES)
const takeAddons = newestOf(store.CATALOG_ADDONS)
const takeCategories = newestOf(store.CATALOG_CATEGORIES)

/** Takes services, add-ons and categories, and derives everything that follows from them. */
export async function takeCatalog(reads: ReturnType<typeof readCatalog>): Promise<(string | null)[]> {
  const missed = [
    await take('services', reads.services, takeServices),
    await take('add-ons', reads.addons, takeAddons),
    await take('categories', reads.categories, takeCategories),
  ]
  listVehicleTypes()
  store.catalog.index = catalogOf(store.CATALOG_SERVICES, store.CATALOG_CATEGORIES) ?? store.catalog.index
  // The public rows of the page's start leave out what only the team may see.
  if (!missed[0]) APP_CONFIG.services = activeRows(store.CATALOG_SERVICES) as ConfigService[]
  if (!missed[1]) APP_CONFIG.addons = activeRows(store.CATALOG_ADDONS) as ConfigAddon[]
  return missed
}

/** Series without an end are laid out for a year or more ahead; from time to time there is more to lay out. */
export async function extendEvents(): Promise<void> {
  if (!canDo('events', 'view')) return
  const { data, error } = await db.rpc('events_extend')
  if (error) console.warn('[Supabase] repeating events were not extended:', error.message)
  else if (data > 0) await loadEvents()
}

/** The calendar's events alone, after one of them was written. */
export async function loadEvents(): Promise<void> {
  if (await take('events', readEvents(), takeEvents)) showToast(UNREACHABLE, 'error')
  store.changed()
}

/** Reads some events anew. Those that are gone, or that the page has no use for, leave it. */
export async function readEventsAgain(
  ids: readonly string[],
  isWanted: (event: CalendarEvent) => boolean = () => true,
): Promise<void> {
  const asked = tick()
  const read = (group: string[]) => db.from('events').select(EVENT_AND_CUSTOMER_COLUMNS).in('id', group)
  const rows = (await readIn(ids, read)) as unknown as EventRow[]
  takeTheirCustomers(rows, asked)
  store.records.events.takeOf(ids, rows.map(eventFromRow).filter(isWanted), asked)
  store.changed()
}

const askSettings = latest()

/** What everybody may know of the business, as cards, deposits and vehicle types need it, and its preferences. */
export async function readSettingsAgain(): Promise<void> {
  const isCurrent = askSettings()
  const open = db.from('business_settings_public').select('*').eq('business_id', BUSINESS_ID).single()
  const prefs = db.rpc('get_business_prefs')
  const [{ data }, { data: stored }] = await Promise.all([open.throwOnError(), prefs.throwOnError()])
  if (!isCurrent()) return
  takeSettings(data)
  storePrefs(stored as Record<string, unknown>)
}

/**
 * What all work builds on, for `followRecords`: who does it, where, for how much and with which rights. Each is short, and
 * read as a whole. Somebody who gets other rights sees other records, which `reload` brings.
 */
export function listsToFollow(
  reload: () => Promise<unknown>,
  readSettings: () => Promise<unknown> = readSettingsAgain,
) {
  const rights = () => JSON.stringify([currentRole(), currentPrefs.roles[currentRole() as EditableRole]])
  const again = (read: () => Promise<unknown>) => async () => {
    const before = rights()
    const missed = [await read()].flat().find(Boolean)
    if (missed) throw new Error(`${missed} not read`)
    store.changed()
    if (rights() !== before) await reload()
  }
  return {
    employees: again(() => take('employees', readEmployees(), takeEmployees)),
    shops: again(loadShops),
    catalog: again(() => takeCatalog(readCatalog())),
    settings: again(() => readSettings().then(listVehicleTypes)),
  }
}

export async function loadProposals(): Promise<void> {
  if (await take('proposals', readProposals(), takeProposals)) showToast(UNREACHABLE, 'error')
  store.changed()
}

export async function readBookingsAgain(ids: readonly string[]): Promise<void> {
  const asked = tick()
  const rows = await readIn(ids, (group) => db.from('bookings').select('*').in('id', group))
  store.records.bookings.takeOf(ids, rows.map(mapBookingRow), asked)
  store.changed()
}

export async function loadShops(): Promise<void> {
  const { rows, error, asked } = await readShops()
  if (!rows) throw error
  store.records.shops.replace(rows, asked)
  store.changed()
}
