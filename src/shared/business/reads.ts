import type { PostgrestError } from '@supabase/supabase-js'
import type { Row } from '../platform/database.ts'
import { pause } from '../platform/pause.ts'
import { readAll, readAllById } from '../platform/rows.ts'
import { addDays, type Day } from '../rules/time/days.ts'
import { sortedByText } from '../rules/values/groups.ts'
import { BUSINESS_ID, db } from './backend.ts'
import { type Tick, tick } from './collections.ts'
import { CUSTOMER_COLUMNS, type CustomerRow } from './records/customer.ts'
import { EVENT_AND_CUSTOMER_COLUMNS, type EventRow } from './records/event.ts'
import { JOB_AND_CUSTOMER_COLUMNS, JOB_COLUMNS, type JobRow, WHOLE_JOB_COLUMNS } from './records/job.ts'

/** What the apps ask the back end for. Nothing here depends on anything else, so that all of it can be asked at once. */

/** What one read came back with, and when it was asked. */
export type Outcome<T> = { asked: Tick } & ({ rows: T[]; error: null } | { rows: null; error: unknown })

type Pages<T> = (from: number, to: number) => PromiseLike<{ data: T[] | null; error: PostgrestError | null }>

/** A failed read is an answer too: the others still count. */
async function settle<T>(read: () => Promise<T[]>): Promise<Outcome<T>> {
  const asked = tick()
  try {
    return { asked, rows: await read(), error: null }
  } catch (error) {
    return { asked, rows: null, error }
  }
}

/** Embedded rows make the client's own types too deep to follow, so those reads name their row. */
const all = <T>(pages: unknown) => settle(() => readAll(pages as Pages<T>))

export const readEmployees = () =>
  all<Row<'employees'>>((from: number, to: number) =>
    db.from('employees').select('*').order('created_at').order('id').range(from, to),
  )

/** Rows that hold many others, in an order of their own; those that are equal in it stay in the order of their ids. */
const allById = <T extends { id: string }>(question: unknown, placeOf: (row: T) => string) =>
  settle(async () => {
    const rows = await readAllById(question as Parameters<typeof readAllById<T>>[0])
    // The last part was only just taken in.
    await pause()
    return sortedByText(rows, placeOf)
  })

/** Quotes without a day stand behind all days. */
const dayOf = ({ service_date }: JobRow) => service_date ?? 'none'

export const readJobs = () => allById(() => db.from('jobs').select(JOB_COLUMNS), dayOf)

/** The jobs of some days with their customers, and the quotes that have no day yet. */
export const readJobsBetween = (first: Day, last: Day) =>
  all<JobRow>((from: number, to: number) =>
    db
      .from('jobs')
      .select(JOB_AND_CUSTOMER_COLUMNS)
      .or(`service_date.is.null,and(service_date.gte.${first},service_date.lte.${last})`)
      .order('service_date')
      .order('id')
      .range(from, to),
  )

/**
 * The jobs of some days with all that working on them takes: on the way to them there may be no network. Those of the day
 * before come too, and those that somebody is still working on since an earlier one: nights go on after midnight.
 */
export const readWholeJobs = (first: Day, last: Day) =>
  all<JobRow>((from: number, to: number) =>
    db
      .from('jobs')
      .select(WHOLE_JOB_COLUMNS)
      .or(
        [
          `and(service_date.gte.${addDays(first, -1)},service_date.lte.${last})`,
          `and(status.eq."In Progress",service_date.lt.${first})`,
          `and(status.eq.Completed,end_time.gte.${addDays(first, -1)})`,
          // Plans of several days that began earlier.
          `and(status.eq.Confirmed,service_date.lt.${first},end_time.gte.${addDays(first, -1)})`,
        ].join(),
      )
      .order('service_date')
      .order('id')
      .range(from, to),
  )

export const readBookings = () =>
  all<Row<'bookings'>>((from: number, to: number) =>
    db.from('bookings').select('*').order('created_at', { ascending: false }).order('id').range(from, to),
  )

export const readAllCustomers = () =>
  allById(
    () => db.from('customers').select(CUSTOMER_COLUMNS),
    ({ created_at }: CustomerRow) => created_at,
  )

export const readProposals = () =>
  all<Row<'proposals'>>((from: number, to: number) =>
    db
      .from('proposals')
      .select('*')
      .eq('business_id', BUSINESS_ID)
      .order('created_at', { ascending: false })
      .order('id')
      .range(from, to),
  )

export const readEvents = () =>
  all<Row<'events'>>((from: number, to: number) =>
    db.from('events').select('*').eq('business_id', BUSINESS_ID).order('event_date').order('id').range(from, to),
  )

/** What is on the calendar on some days, with the customers whom it is about. */
export const readEventsBetween = (first: Day, last: Day) =>
  all<EventRow>((from: number, to: number) =>
    db
      .from('events')
      .select(EVENT_AND_CUSTOMER_COLUMNS)
      .eq('business_id', BUSINESS_ID)
      .lte('event_date', last)
      .or(`end_date.gte.${first},and(end_date.is.null,event_date.gte.${first})`)
      .order('event_date')
      .order('id')
      .range(from, to),
  )

export const readShops = () =>
  all<Row<'shops'>>((from: number, to: number) =>
    db.from('shops').select('*').eq('business_id', BUSINESS_ID).order('created_at').order('id').range(from, to),
  )

export const readTravelFee = () =>
  settle(async () => {
    const { data, error } = await db
      .from('business_settings')
      .select('travel_fee_default')
      .eq('business_id', BUSINESS_ID)
      .limit(1)
    if (error) throw error
    return data
  })

/** The business's services, add-ons and their categories, in the business's order. */
export function readCatalog() {
  const rows = <T>(table: 'business_services' | 'business_addons' | 'service_categories') =>
    all<T>((from: number, to: number) =>
      db.from(table).select('*').eq('business_id', BUSINESS_ID).order('sort_order').order('id').range(from, to),
    )
  return {
    services: rows<Row<'business_services'>>('business_services'),
    addons: rows<Row<'business_addons'>>('business_addons'),
    categories: rows<Row<'service_categories'>>('service_categories'),
  }
}
