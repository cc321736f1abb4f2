/*
 * Fills the second business with one day of work, told by two small tables: the people and their
 * cars, and the visits. A visit's `who` picks the person by position, and the same position yields
 * the customer and vehicle ids, so rows refer to each other without asking the database. Rows go
 * in parents first, then SQL functions link vehicles and work out prices from the inserted lines.
 * Log, inspections, invoice and events follow, since they refer to those jobs and customers.
 */
import { labelOf } from '../../src/shared/rules/time/clock.ts'
import { EMPLOYEE, HARBOR_JOB, seedId } from './ids.ts'
import { CHECKLIST } from './jobs.ts'
import { drawnPhoto, SIGNATURE } from './photo.ts'
import { Calendar, type Database, insert, type Row } from './rows.ts'

/**
 * The second business: one Technician who may do almost everything, in the middle of a day with a job of every kind that
 * the Team app works on. Its clock is three hours behind that of the first business.
 */

const BUSINESS = 'harbor'
export const HARBOR_ZONE = 'America/Los_Angeles'

/**
 * Written as the whole value of `role_prefs` under the key `Technician`, so it replaces whatever
 * that column held for this business.
 */
const RIGHTS = {
  jobs: { view: true, update: true },
  customers: { view: true, update: true },
  payments: { view: true, create: true, update: true },
  messages: { view: true, send: true },
  misc: { pricing: true, assigned_only: true },
}

/**
 * Position counts: it is what `who` refers to and what ids and phone numbers are built from, so
 * add new people at the end. The car must be exactly three words, because `vehicle` splits it at
 * the spaces and drops a fourth.
 */
const PEOPLE = [
  ['Ada Lindgren', '14 Gull Street, Bellmar, CA 92199', '2021 Subaru Outback'],
  ['Ben Okafor', '203 Palm Terrace, Bellmar, CA 92199', '2019 Toyota Tacoma'],
  ['Cleo Marsh', '9 Lighthouse Road, Bellmar, CA 92199', '2023 Kia Niro'],
] as const

interface Visit {
  id: string
  /**
   * Index into `PEOPLE`; it selects the customer, the address and the vehicle at once.
   */
  who: number
  /**
   * Days from today, 0 when left out.
   */
  day?: number
  /**
   * Hour of the day in the business's own zone; `job` multiplies it by 60 for the label, so 14
   * becomes minute 840.
   */
  hour: number
  status: string
  service: string
  /**
   * Goes on the job's line only. The job row carries no price until `app.reprice` has run.
   */
  price: number
  /**
   * Columns spread last over the job row, so they win over what `job` worked out.
   */
  more?: Row
}

export async function seedHarbor(db: Database, now: Date): Promise<void> {
  const calendar = new Calendar(now, HARBOR_ZONE)
  const visits: Visit[] = [
    { id: HARBOR_JOB.done, who: 0, hour: 8, status: 'Completed', service: 'Full Detail', price: 240 },
    { id: HARBOR_JOB.running, who: 1, hour: 10, status: 'In Progress', service: 'Truck Detail', price: 310 },
    { id: HARBOR_JOB.next, who: 2, hour: 14, status: 'Confirmed', service: 'Wash & Wax', price: 120 },
    {
      id: HARBOR_JOB.pickup,
      who: 0,
      hour: 9,
      status: 'Completed',
      service: 'Headlight Restoration',
      price: 95,
      more: { location_type: 'shop', service_address: null, dropped_off_at: calendar.past(0, 8.75) },
    },
    { id: HARBOR_JOB.tomorrow, who: 1, day: 1, hour: 11, status: 'Confirmed', service: 'Interior Only', price: 180 },
  ]
  // An update, not an insert: it changes nothing, without an error, if the business has no
  // settings row yet.
  await db.query('update business_settings set role_prefs = $2 where business_id = $1', [
    BUSINESS,
    { Technician: RIGHTS },
  ])
  await insert(db, 'customers', own(PEOPLE.map(customer)))
  await insert(db, 'vehicles', own(PEOPLE.map(vehicle)))
  await insert(db, 'jobs', own(visits.map((visit) => job(visit, calendar))))
  await insert(db, 'job_items', own(visits.map(line)))
  // The select is run for what its functions do, not for its rows. Both need the job items
  // inserted just before, and the filter leaves the first business's jobs alone.
  await db.query(
    `select app.job_vehicles_from_lines(jobs), app.reprice(id) from jobs where business_id = $1 order by job_number`,
    [BUSINESS],
  )
  // Built from the stored jobs because `job` sends no number; `job_number` is known only after the
  // insert.
  await db.query(
    `insert into activity_log (business_id, actor_name, entity, action, entity_id, entity_ref, message)
      select business_id, 'Hugo Mercer', 'job', 'created', id, '#00' || job_number, 'Job #00' || job_number || ' — Job created'
      from jobs where business_id = $1`,
    [BUSINESS],
  )
  await seedInspections(db, calendar)
  // The amount 240 in the invoice repeats the price of the `done` visit by hand, so change both
  // together. It is due 14 days from today.
  const invoice = { job_id: HARBOR_JOB.done, status: 'Sent', sent_at: calendar.past(0, 11), due_by: calendar.day(14) }
  await insert(db, 'invoices', own([{ ...invoice, final_amount: 240, public_token: seedId(23, 901) }]))
  const today = { event_date: calendar.today, end_date: calendar.today, employee_ids: [EMPLOYEE.bothAtHarbor] }
  const talk = { title: 'Boat trailer quote', event_type: 'Consultation', event_time: '4:30 PM', end_time: '5:00 PM' }
  await insert(
    db,
    'events',
    own([
      { ...today, title: 'Restock the van', event_type: 'Reminder', event_time: '7:30 AM' },
      { ...today, ...talk, customer_id: customerId(2), vehicle_id: vehicleId(2) },
    ]),
  )
}

/**
 * The spread comes second, so a row that brought its own `business_id` would keep it.
 */
const own = (rows: Row[]) => rows.map((row) => ({ business_id: BUSINESS, ...row }))
/**
 * Counting from 901 keeps these ids apart from those of `CUSTOMER`, which share kind 3 but count
 * from 1.
 */
const customerId = (index: number) => seedId(3, 901 + index)
const vehicleId = (index: number) => seedId(5, 901 + index)

const customer = ([full_name, address]: (typeof PEOPLE)[number], index: number): Row => ({
  id: customerId(index),
  full_name,
  last_name: full_name.split(' ')[1],
  phone: `(619) 555-018${index + 1}`,
  email: `${full_name.split(' ')[0]?.toLowerCase()}@example.com`,
  address,
})

function vehicle([, , name]: (typeof PEOPLE)[number], index: number): Row {
  const [year, make, model] = name.split(' ')
  return { id: vehicleId(index), customer_id: customerId(index), year, make, model, is_default: true }
}

/**
 * Start and end follow from the status. A completed visit at 8 ends at 10, the two hours that
 * `line` gives as 120 minutes; a running or confirmed one has no end. For the pickup, `more` then
 * turns the customer's address into null.
 */
const job = ({ id, who, day = 0, hour, status, service, more }: Visit, calendar: Calendar): Row => ({
  id,
  customer_id: customerId(who),
  status,
  package: service,
  service_date: calendar.day(day),
  service_time: labelOf(hour * 60),
  start_time: status === 'Confirmed' ? calendar.at(day, hour) : calendar.past(day, hour),
  end_time: status === 'Completed' ? calendar.past(day, hour + 2) : null,
  service_address: PEOPLE[who]?.[1],
  assigned_to: EMPLOYEE.bothAtHarbor,
  assigned_employee_ids: [EMPLOYEE.bothAtHarbor],
  ...more,
})

const line = ({ id, who, service, price }: Visit): Row => ({
  job_id: id,
  vehicle_id: vehicleId(who),
  kind: 'service',
  name: service,
  unit_price: price,
  duration_minutes: 120,
})

/** The vehicle was looked at before the work; the look afterwards has only begun. */
async function seedInspections(db: Database, calendar: Calendar): Promise<void> {
  // The same path is the key of the stored file and the reference in the inspection, so both must
  // come from this function.
  const photo = (phase: string) => `${BUSINESS}/${HARBOR_JOB.running}/${phase}/1700000000000-aaaaa.jpg`
  // The backslash is doubled for the template string; the database receives `\x` and hex digits,
  // the text form PostgreSQL reads as bytes.
  const bytes = `\\x${drawnPhoto().toString('hex')}`
  await insert(
    db,
    'storage.objects',
    ['before', 'after'].map((phase) => ({
      bucket: 'inspection-photos',
      path: photo(phase),
      content_type: 'image/png',
      bytes,
    })),
  )
  const scratch = { id: 'h1', x: 0.3, y: 0.4, type: 'scratch', note: 'Tailgate', photo: photo('before') }
  const common = { job_id: HARBOR_JOB.running, marks: [scratch] }
  await insert(
    db,
    'job_inspections',
    own([
      {
        ...common,
        phase: 'before',
        checklist: CHECKLIST,
        photos: [photo('before')],
        signature_png: SIGNATURE,
        signed_name: 'Ben Okafor',
        completed_by: 'Bea Sandoval',
        completed_at: calendar.past(0, 10),
      },
      { ...common, phase: 'after', checklist: { paint: { ok: true, note: '' } }, photos: [photo('after')] },
    ]),
  )
}
