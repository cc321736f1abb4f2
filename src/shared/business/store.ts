import type { Row } from '../platform/database.ts'
import { BUILT_IN_CATALOG } from '../rules/catalog/catalog-index.ts'
import type { Catalog } from '../rules/catalog/job-duration.ts'
import { Records } from './collections.ts'
import type { BookingRequest } from './records/booking.ts'
import type { CustomerRecord } from './records/customer.ts'
import type { EmployeeRecord } from './records/employee.ts'
import type { ProposalRecord } from './records/estimate.ts'
import type { CalendarEvent } from './records/event.ts'
import type { JobRecord } from './records/job.ts'
import { deviceToday } from './today.ts'

/**
 * What the page knows of the business. `records` takes answers and finds single records; the lists beside it are its
 * content, for whoever goes through all of them. Whoever changes something says so with `changed()`; what is open on the
 * screen then redraws.
 */

export interface UnreadComment {
  id: string
  invoice_id: string
  author_name: string | null
  body: string
  created_at: string
}

export const records = {
  /** Jobs and events of one time stand in the same order on every page, however each came to know of them. */
  jobs: new Records<JobRecord>('last', (a, b) => Number(a.jobNumber) - Number(b.jobNumber)),
  /** Newest first. */
  bookings: new Records<BookingRequest>('first'),
  proposals: new Records<ProposalRecord>('first'),
  events: new Records<CalendarEvent>('last', (a, b) => +a.date - +b.date || (a.id < b.id ? -1 : 1)),
  employees: new Records<EmployeeRecord>(),
  customers: new Records<CustomerRecord>(),
  /** Inactive ones too: old jobs were done there. */
  shops: new Records<Row<'shops'>>(),
}

export const JOBS = records.jobs.list
export const BOOKINGS = records.bookings.list
export const PROPOSALS = records.proposals.list
export const EVENTS = records.events.list
export const EMPLOYEES = records.employees.list
export const CUSTOMERS = records.customers.list
export const SHOPS = records.shops.list
export const SHOP_PREFS: { travel_fee_default: number | null } = { travel_fee_default: null }
/** What customers wrote on the pages of their invoices and nobody has read; oldest first. */
export const UNREAD_COMMENTS: UnreadComment[] = []

export const CATALOG_SERVICES: Row<'business_services'>[] = []
export const CATALOG_ADDONS: Row<'business_addons'>[] = []
export const CATALOG_CATEGORIES: Row<'service_categories'>[] = []
export const VEHICLE_TYPES: string[] = []
/** Categories and packages by name. */
export const catalog: { index: Catalog } = { index: BUILT_IN_CATALOG }

/** How far what is here can be trusted. The days around today come first, `all` says whether all other jobs and customers are there. */
export type DataState = 'empty' | 'loading' | 'ready' | 'failed'
export const dataState: { now: DataState; all: Exclude<DataState, 'empty'> } = { now: 'empty', all: 'loading' }

const listeners = new Set<() => void>()
let drawing = false
let changes = 0

/** Redraws whenever the working set changed, until the returned function is called. */
export function onChange(draw: () => void): () => void {
  listeners.add(draw)
  return () => listeners.delete(draw)
}

/** Tells the open screens; several changes in one go are drawn once. */
export function changed(): void {
  changes++
  if (drawing) return
  drawing = true
  queueMicrotask(() => {
    drawing = false
    for (const draw of [...listeners]) {
      try {
        draw()
      } catch (error) {
        // One broken screen must not keep the others from showing the new state.
        console.error('[Console] redraw failed', error)
      }
    }
  })
}

/** What a new day changes in what is known: quotes without a day go on waiting on the present one. */
export function beginDay(): void {
  for (const job of JOBS) if (job.undated) job.date = deviceToday()
  changed()
}

/** Works something out again only after a change, as a new day is one: for what is drawn at every keystroke. */
export function oncePerChange<T>(workOut: () => T): () => T {
  let known: { at: number; value: T } | undefined
  return () => {
    if (known?.at !== changes) known = { at: changes, value: workOut() }
    return known.value
  }
}

export const findJob = (id: string | null | undefined) => records.jobs.get(id)
export const findCustomer = (id: string | null | undefined) => records.customers.get(id)
export const findEmployee = (id: string) => records.employees.get(id)
export const pendingBookings = () => BOOKINGS.filter((request) => request.status === 'Pending')
export const activeEmployees = () => EMPLOYEES.filter((employee) => employee.active)
export const activeShops = () => SHOPS.filter((shop) => shop.is_active)
