import type { Row } from '../../shared/platform/database.ts'
import { BUILT_IN_CATALOG } from '../../shared/rules/catalog-index.ts'
import type { Catalog } from '../../shared/rules/job-duration.ts'
import type { BookingRequest } from './records/booking.ts'
import type { EmployeeRecord } from './records/employee.ts'
import type { ProposalRecord } from './records/estimate.ts'
import type { CalendarEvent } from './records/event.ts'
import type { JobRecord } from './records/job.ts'

/**
 * The business's working set. The collections are constants whose content is replaced in one step, so a view never
 * sees a half-filled list. Whoever changes them says so with `changed()`; what is open on the screen then redraws.
 */

export type CustomerRow = Row<'customers'> & { vehicles: Row<'vehicles'>[] }

export interface UnreadComment {
  id: string
  invoice_id: string
  author_name: string | null
  body: string
  created_at: string
}

export const JOBS: JobRecord[] = []
/** Newest first. */
export const BOOKINGS: BookingRequest[] = []
export const PROPOSALS: ProposalRecord[] = []
export const EVENTS: CalendarEvent[] = []
export const EMPLOYEES: EmployeeRecord[] = []
/** By database id: two customers may share an e-mail address. */
export const CUSTOMER_ROWS = new Map<string, CustomerRow>()
export const CONTACTS: Row<'customer_contacts'>[] = []
/** Inactive shops too: old jobs were done there. */
export const SHOPS: Row<'shops'>[] = []
export const SHOP_PREFS: { travel_fee_default: number | null } = { travel_fee_default: null }
/** What customers wrote on the pages of their invoices and nobody has read; oldest first. */
export const UNREAD_COMMENTS: UnreadComment[] = []

export const CATALOG_SERVICES: Row<'business_services'>[] = []
export const CATALOG_ADDONS: Row<'business_addons'>[] = []
export const CATALOG_CATEGORIES: Row<'service_categories'>[] = []
export const VEHICLE_TYPES: string[] = []
/** Categories and packages by name. */
export const catalog: { index: Catalog } = { index: BUILT_IN_CATALOG }

/** How far the working set can be trusted. */
export type DataState = 'empty' | 'loading' | 'ready' | 'failed'
export const dataState: { now: DataState } = { now: 'empty' }

const listeners = new Set<() => void>()
let drawing = false

/** Redraws whenever the working set changed, until the returned function is called. */
export function onChange(draw: () => void): () => void {
  listeners.add(draw)
  return () => listeners.delete(draw)
}

/** Tells the open screens; several changes in one go are drawn once. */
export function changed(): void {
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

export const findJob = (id: number) => JOBS.find((job) => job.id === id)
export const findJobByDatabaseId = (id: string | null) => (id ? JOBS.find((job) => job.supabaseId === id) : undefined)
export const findEvent = (id: number) => EVENTS.find((event) => event.id === id)
export const findProposal = (id: number) => PROPOSALS.find((proposal) => proposal.id === id)
export const findEmployee = (id: number) => EMPLOYEES.find((employee) => employee.id === id)
export const pendingBookings = () => BOOKINGS.filter((request) => request.status === 'Pending')
export const activeEmployees = () => EMPLOYEES.filter((employee) => employee.active)
export const activeShops = () => SHOPS.filter((shop) => shop.is_active)
