/*
 * Reads the console's tables from Supabase and turns each answer, good or bad, into an `Outcome`.
 * A paged query is handed to `readAll` as a function of a row range, and `settle` catches what
 * fails on the way. `askForWorkingSet` starts the reads side by side and hands back their promises
 * under one name each, so that the caller decides in which order to take them in.
 */
import type { PostgrestError } from '@supabase/supabase-js'
import type { Row } from '../../shared/platform/database.ts'
import { readAll } from '../../shared/platform/rows.ts'
import { BUSINESS_ID, db } from './backend.ts'
import { INVOICE_COLUMNS, type InvoiceRow } from './records/invoice.ts'
import { JOB_COLUMNS, type JobRow } from './records/job.ts'
import type { CustomerRow } from './store.ts'

/** What one read came back with. */
export type Outcome<T> = { rows: T[]; error: null } | { rows: null; error: unknown }

/**
 * Supabase counts both ends of a range, so 0 to 99 is a page of 100 rows.
 */
type Pages<T> = (from: number, to: number) => PromiseLike<{ data: T[] | null; error: PostgrestError | null }>

/** A failed read is an answer too: the others still count. */
async function settle<T>(read: Promise<T[]>): Promise<Outcome<T>> {
  try {
    return { rows: await read, error: null }
  } catch (error) {
    return { rows: null, error }
  }
}

/** Embedded rows make the client's own types too deep to follow, so those reads name their row. */
const all = <T>(pages: unknown) => settle(readAll(pages as Pages<T>))

/**
 * Events can share a date. Without `id` as the last sort key their order could differ between two
 * pages, and a row could come twice or not at all.
 */
export const readEvents = () =>
  all<Row<'events'>>((from: number, to: number) =>
    db.from('events').select('*').eq('business_id', BUSINESS_ID).order('event_date').order('id').range(from, to),
  )

export const readEmployees = () =>
  all<Row<'employees'>>((from: number, to: number) =>
    db.from('employees').select('*').order('created_at').order('id').range(from, to),
  )

export const readShops = () =>
  all<Row<'shops'>>((from: number, to: number) =>
    db.from('shops').select('*').eq('business_id', BUSINESS_ID).order('created_at').order('id').range(from, to),
  )

/** Asks for the whole working set at once. The reads do not depend on each other; only their answers have an order. */
export function askForWorkingSet() {
  const catalogRows = <T>(table: 'business_services' | 'business_addons' | 'service_categories') =>
    all<T>((from: number, to: number) =>
      db.from(table).select('*').eq('business_id', BUSINESS_ID).order('sort_order').order('id').range(from, to),
    )
  // Nothing is awaited here. A read that fails resolves with its `error` instead of rejecting, so
  // the caller can wait for one after the other without an unhandled rejection from the rest.
  return {
    employees: readEmployees(),
    jobs: all<JobRow>((from: number, to: number) =>
      db.from('jobs').select(JOB_COLUMNS).order('service_date').order('id').range(from, to),
    ),
    payments: all<Row<'payments'>>((from: number, to: number) =>
      db.from('payments').select('*').order('created_at').order('id').range(from, to),
    ),
    invoices: all<InvoiceRow>((from: number, to: number) =>
      db.from('invoices').select(INVOICE_COLUMNS).order('created_at').order('id').range(from, to),
    ),
    bookings: all<Row<'bookings'>>((from: number, to: number) =>
      db.from('bookings').select('*').order('created_at', { ascending: false }).order('id').range(from, to),
    ),
    customers: all<CustomerRow>((from: number, to: number) =>
      db.from('customers').select('*,vehicles(*)').order('created_at').order('id').range(from, to),
    ),
    contacts: all<Row<'customer_contacts'>>((from: number, to: number) =>
      db
        .from('customer_contacts')
        .select('*')
        .eq('business_id', BUSINESS_ID)
        .order('is_main', { ascending: false })
        .order('sort')
        .order('id')
        .range(from, to),
    ),
    shops: readShops(),
    travelFee: settle(readTravelFee()),
    services: catalogRows<Row<'business_services'>>('business_services'),
    addons: catalogRows<Row<'business_addons'>>('business_addons'),
    categories: catalogRows<Row<'service_categories'>>('service_categories'),
    proposals: all<Row<'proposals'>>((from: number, to: number) =>
      db
        .from('proposals')
        .select('*')
        .eq('business_id', BUSINESS_ID)
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
    events: readEvents(),
  }
}

/**
 * Holds promises of outcomes, not rows; a read added above appears here by itself.
 */
export type WorkingSet = ReturnType<typeof askForWorkingSet>

/**
 * Comes back as a list of one row or none, so a business without settings gives an empty list and
 * not an error.
 */
async function readTravelFee() {
  const { data, error } = await db
    .from('business_settings')
    .select('travel_fee_default')
    .eq('business_id', BUSINESS_ID)
    .limit(1)
  // The client reports a refused query in `error` and doesn't throw. `settle` only notices what is
  // thrown.
  if (error) throw error
  return data
}
