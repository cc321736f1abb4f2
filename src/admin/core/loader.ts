import { APP_CONFIG, type ConfigAddon, type ConfigService } from '../../shared/platform/config.ts'
import type { Row } from '../../shared/platform/database.ts'
import { oneAtATime } from '../../shared/platform/one-at-a-time.ts'
import { vehicleTypes } from '../../shared/rules/catalog.ts'
import { activeRows, catalogOf } from '../../shared/rules/catalog-index.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { isMine, jobsWithMoney } from './load-job.ts'
import { replaceAll, replaceRecords } from './local-ids.ts'
import { canDo, isOwnerRole } from './person.ts'
import { loadBusinessPrefs } from './preferences.ts'
import { askForWorkingSet, type Outcome, readEmployees, readEvents, readShops, type WorkingSet } from './reads.ts'
import { mapBookingRow } from './records/booking.ts'
import { employeeFromRow } from './records/employee.ts'
import { proposalFromRow } from './records/estimate.ts'
import { eventFromRow } from './records/event.ts'
import type { InvoiceRow } from './records/invoice.ts'
import type { JobRow } from './records/job.ts'
import * as store from './store.ts'
import { loadUnreadComments } from './unread-comments.ts'

/** Fills the page's memory from the back end and keeps what was known where a read fails. */

const UNREACHABLE = 'Could not reach the database — showing local data.'

let early: WorkingSet | null = null

/** Asks for the working set ahead of the first load, while it is still being found out who signs in. */
export function askEarly(): void {
  early ??= askForWorkingSet()
}

/** Forgets answers that were asked for before somebody else signed in. */
export function forgetEarly(): void {
  early = null
}

/** Reads everything anew. Never fails; asked for while one load runs, it runs once more after it. */
export const loadAllData = oneAtATime(async () => {
  const first = store.dataState.now !== 'ready'
  if (first) setState('loading')
  const asked = early ?? askForWorkingSet()
  early = null
  const missed: string[] = []

  /** Runs the step with the rows, or notes what is missing and leaves the collection as it was. */
  const take = async <T>(name: string, read: Promise<Outcome<T>>, use: (rows: T[]) => void) => {
    const { rows, error } = await read
    if (rows) return use(rows)
    console.error(`[Supabase] Failed to load ${name}:`, error)
    missed.push(name)
  }

  await loadBusinessPrefs()
  await take('employees', asked.employees, useEmployees)
  const [jobs, payments, invoices] = await Promise.all([asked.jobs, asked.payments, asked.invoices])
  if (jobs.rows && payments.rows && invoices.rows) useJobs(jobs.rows, payments.rows, invoices.rows)
  else {
    // Without its payments a paid job would ask for its money again, so the three count only together.
    console.error('[Supabase] Failed to load jobs:', jobs.error ?? payments.error ?? invoices.error)
    missed.push('jobs')
  }
  await take('bookings', asked.bookings, useBookings)
  void loadUnreadComments()
  await take('events', asked.events, useEvents)
  store.changed()

  await take('customers', asked.customers, useCustomers)
  await take('contacts', asked.contacts, (rows) => replaceAll(store.CONTACTS, rows))
  await take('shops', asked.shops, (rows) => replaceAll(store.SHOPS, rows))
  await take('travel fee', asked.travelFee, ([row]) => {
    store.SHOP_PREFS.travel_fee_default = row?.travel_fee_default ?? null
  })
  await take('services', asked.services, (rows) => replaceAll(store.CATALOG_SERVICES, rows))
  await take('add-ons', asked.addons, (rows) => replaceAll(store.CATALOG_ADDONS, rows))
  await take('categories', asked.categories, (rows) => replaceAll(store.CATALOG_CATEGORIES, rows))
  applyCatalog()
  await take('proposals', asked.proposals, (rows) =>
    replaceRecords(store.PROPOSALS, canDo('proposals', 'view') ? rows.map(proposalFromRow) : []),
  )

  const failed = first && missed.includes('jobs')
  // With nothing to show, the page itself says so.
  if (missed.length && !failed) showToast(UNREACHABLE, 'error')
  setState(failed ? 'failed' : 'ready')
})

/** The calendar's events alone, after one of them was written. */
export async function loadEvents(): Promise<void> {
  const { rows, error } = await readEvents()
  if (rows) useEvents(rows)
  else {
    console.error('[Supabase] Failed to load events:', error)
    showToast(UNREACHABLE, 'error')
  }
  store.changed()
}

/** The team alone. Sign-in needs it to know who the person is. */
export async function loadEmployees(): Promise<void> {
  const { rows, error } = await (early?.employees ?? readEmployees())
  if (!rows) throw error
  useEmployees(rows)
}

export async function loadShops(): Promise<void> {
  const { rows, error } = await readShops()
  if (!rows) throw error
  replaceAll(store.SHOPS, rows)
  store.changed()
}

function setState(state: store.DataState): void {
  store.dataState.now = state
  store.changed()
}

function useEmployees(rows: Row<'employees'>[]): void {
  replaceRecords(store.EMPLOYEES, rows.map(employeeFromRow))
}

function useJobs(rows: JobRow[], payments: Row<'payments'>[], invoices: InvoiceRow[]): void {
  if (!canDo('jobs', 'view')) return replaceAll(store.JOBS, [])
  replaceRecords(store.JOBS, jobsWithMoney(rows, payments, invoices).filter(isMine))
}

/** Requests are never deleted: what the answer lacks came in live while the answer was on its way. */
function useBookings(rows: Row<'bookings'>[]): void {
  const ids = new Set(rows.map(({ id }) => id))
  const newer = store.BOOKINGS.filter(({ supabaseId }) => !ids.has(supabaseId))
  replaceRecords(store.BOOKINGS, [...newer, ...rows.map(mapBookingRow)])
}

function useEvents(rows: Row<'events'>[]): void {
  replaceRecords(store.EVENTS, isOwnerRole() || canDo('events', 'view') ? rows.map(eventFromRow) : [])
}

function useCustomers(rows: store.CustomerRow[]): void {
  store.CUSTOMER_ROWS.clear()
  for (const row of rows) store.CUSTOMER_ROWS.set(row.id, row)
}

/** Derives everything that follows from the catalog's rows. */
function applyCatalog(): void {
  replaceAll(store.VEHICLE_TYPES, vehicleTypes(APP_CONFIG.settings?.vehicle_types, store.CATALOG_SERVICES))
  store.catalog.index = catalogOf(store.CATALOG_SERVICES, store.CATALOG_CATEGORIES) ?? store.catalog.index
  // The public rows of the page's start leave out what only the team may see.
  if (store.CATALOG_SERVICES.length) APP_CONFIG.services = activeRows(store.CATALOG_SERVICES) as ConfigService[]
  if (store.CATALOG_ADDONS.length) APP_CONFIG.addons = activeRows(store.CATALOG_ADDONS) as ConfigAddon[]
}
