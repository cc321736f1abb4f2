/*
 * Turns plans into rows of jobs and job items, then lets SQL functions derive vehicles,
 * commissions and prices from them. A plan supplies customer, day, hour and lines; the job's
 * package, length and place are derived from these, and its `more` has the last word. `seedJobs`
 * must run first, because `seedJobEvents` adds inspections and a drop-off to jobs that have to
 * exist.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { labelOf } from '../../src/shared/rules/time/clock.ts'
import { CUSTOMER, EMPLOYEE, JOB, VEHICLE } from './ids.ts'
import { SIGNATURE } from './photo.ts'
import { PLACES } from './places.ts'
import type { Line, Plan } from './plan.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

/**
 * A place named in the plan wins. Otherwise the customer's key is also the key of the place, save
 * for two customers who share one and one who has none; that null leaves address and coordinates
 * empty.
 */
function placeOf({ place, customer }: Plan) {
  if (place) return PLACES[place]
  if (customer === 'grace' || customer === 'marcus') return PLACES.delgado
  return customer === 'hannah' ? null : PLACES[customer]
}

/**
 * Adds up services and add-ons alike, with a missing duration as 0. Quantity is not taken into
 * account.
 */
const minutesOf = (plan: Plan) => plan.lines.reduce((sum, { entry }) => sum + (entry.minutes ?? 0), 0)

/** Every plan gives the same columns, so that one statement inserts all jobs and numbers them in order of their days. */
function jobRow(plan: Plan, calendar: Calendar): Row {
  const { day, hour, people = [], more = {} } = plan
  // The first line stands for the whole job in category, package and service, so the order of a
  // plan's lines matters. Without lines all three are null.
  const first = plan.lines[0]?.entry
  const atShop = more.location_type === 'shop'
  const place = atShop ? null : placeOf(plan)
  // Name of the `Calendar` method that gives the start. A job in progress uses `past` and gets no
  // end time.
  const started = plan.status === 'In Progress' ? 'past' : 'at'
  const assigned = people.map((name) => EMPLOYEE[name])
  // Creation is dated five days before the job, but yesterday at the latest: day 2 gives -3, day
  // 10 gives -1, and a job without a day gives -5.
  return {
    id: plan.id,
    business_id: DEMO_ID,
    customer_id: CUSTOMER[plan.customer],
    contact_id: null,
    notify_contact_ids: [],
    title: null,
    category: first?.category ?? null,
    package: first?.name ?? null,
    service_id: first?.id ?? null,
    status: plan.status,
    source: 'team',
    notes: null,
    service_date: day === undefined ? null : calendar.day(day),
    service_time: hour === undefined ? null : labelOf(hour * 60),
    start_time: day === undefined || hour === undefined ? null : calendar[started](day, hour),
    end_time:
      day === undefined || hour === undefined || plan.status === 'In Progress'
        ? null
        : calendar.at(day, hour + minutesOf(plan) / 60),
    location_type: 'field',
    shop_id: null,
    service_address: place?.address ?? null,
    lat: place?.lat ?? null,
    lng: place?.lng ?? null,
    geocoded_address: place?.address ?? null,
    assigned_to: assigned[0] ?? null,
    assigned_employee_ids: assigned,
    tip_mode: null,
    price_override: null,
    price_override_reason: null,
    subtotal: 0,
    addons_total: 0,
    created_by: EMPLOYEE.manager,
    created_at: calendar.past(Math.min(-1, (day ?? 0) - 5), 16),
    ...more,
  }
}

/**
 * A line without a price takes that of its entry, while `list_price` keeps the entry's price
 * either way, so an agreed price stays visible as a difference. Only a missing price falls back; 0
 * stays 0.
 */
function lineRow(plan: Plan, { vehicle, entry, addon, qty = 1, price = entry.price }: Line, sort: number): Row {
  return {
    business_id: DEMO_ID,
    job_id: plan.id,
    sort,
    vehicle_id: vehicle ? VEHICLE[vehicle] : null,
    kind: addon ? 'addon' : 'service',
    service_id: addon ? null : entry.id,
    addon_id: addon ? entry.id : null,
    name: entry.name,
    qty,
    unit_price: price,
    list_price: entry.price,
    regular_price: entry.regular ?? null,
    duration_minutes: entry.minutes,
  }
}

/**
 * Hours since the start of today: yesterday at 16 is -8. A plan without a day counts as 0 and so
 * sorts between yesterday and today.
 */
const startOf = ({ day = 0, hour = 0 }: Plan) => day * 24 + hour

/** Jobs with their lines and vehicles. Numbers, totals and balances are the database's own work. */
export async function seedJobs(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  // Sorts a copy, as the caller's list is read-only and is used again for the lines and by later
  // steps.
  const inOrder = [...plans].sort((a, b) => startOf(a) - startOf(b))
  await insert(
    db,
    'jobs',
    inOrder.map((plan) => jobRow(plan, calendar)),
  )
  await insert(
    db,
    'job_items',
    plans.flatMap((plan) => plan.lines.map((line, index) => lineRow(plan, line, index))),
  )
  // Runs over the whole table, which is why it comes after all lines are in. The join gives a
  // commission only to items whose service has one; add-ons carry no `service_id` and drop out.
  // Repricing comes last.
  await db.exec(`
    select app.job_vehicles_from_lines(jobs) from jobs;
    insert into job_item_commissions (business_id, job_item_id, commission_pct)
      select item.business_id, item.id, commission_pct from job_items item join service_commissions using (service_id);
    select app.reprice(id) from jobs;
  `)
}

const MARKS = [
  { id: 'm1', x: 0.32, y: 0.41, type: 'scratch', note: 'Left rear door', photo: null },
  { id: 'm2', x: 0.71, y: 0.22, type: 'dent', note: '', photo: null },
]
/**
 * Also used for the finished inspection of the second business, so a change here shows in both.
 */
export const CHECKLIST = {
  paint: { ok: true, note: '' },
  interior: { ok: true, note: '' },
  stains: { ok: false, note: 'Juice on the second row' },
  pet_hair: { ok: true, note: '' },
  odor: { ok: true, note: '' },
  personal_items: { ok: true, note: '' },
}

/** What happened around the jobs besides money: inspections and the drop-off. */
export async function seedJobEvents(db: Database, calendar: Calendar): Promise<void> {
  const inspection = (job_id: string, phase: string, completed_at: string): Row => ({
    business_id: DEMO_ID,
    job_id,
    phase,
    marks: MARKS,
    checklist: CHECKLIST,
    customer_present: true,
    signature_png: SIGNATURE,
    signed_name: 'Customer',
    completed_by: 'Tessa Ruiz',
    completed_at,
  })
  await insert(db, 'job_inspections', [
    inspection(JOB.paidByCard, 'before', calendar.at(-3, 9)),
    inspection(JOB.paidByCard, 'after', calendar.at(-3, 12)),
    inspection(JOB.todayInProgress, 'before', calendar.past(0, 10)),
  ])
  // The label and the timestamp tell the same moment, 12:30 PM and 12.5, and must be changed
  // together.
  await db.query(`update jobs set dropoff_date = $2, dropoff_time = '12:30 PM', dropped_off_at = $3 where id = $1`, [
    JOB.todayShop,
    calendar.today,
    calendar.past(0, 12.5),
  ])
  await insert(db, 'job_addons', [
    { business_id: DEMO_ID, job_id: JOB.oldQuote, name: 'Leather Seat Conditioning', price: 50 },
  ])
}
