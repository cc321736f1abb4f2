import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { daysBetween, weekdayOf, weekStartOf } from '../../src/shared/rules/days.ts'
import { JOB_SOURCE } from '../../src/shared/rules/job-source.ts'
import { EMPLOYEE, JOB, SHIFT, seedId } from './ids.ts'
import { PLACES } from './places.ts'
import type { Plan } from './plan.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

const RATES = { manager: 28, tech: 22, tech2: 20 } as const
const COMMISSIONS: Partial<Record<keyof typeof EMPLOYEE, number>> = { tech: 10, contractor: 35 }
type Clocked = keyof typeof RATES

const own = (rows: Row[]) => rows.map((row) => ({ business_id: DEMO_ID, ...row }))

/** Shifts from 7:45 to 4:30 with half an hour for lunch, on every working day since last week's Monday. */
export async function seedTime(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  const thisMonday = daysBetween(calendar.today, weekStartOf(calendar.today, 'mon'))
  const shifts: Row[] = []
  const lunches: Row[] = []
  const add = (person: Clocked, day: number, more: Row = {}) => {
    const id = String(more.id ?? seedId(20, 101 + shifts.length))
    shifts.push({
      id,
      employee_id: EMPLOYEE[person],
      clock_in: calendar.at(day, 7.75),
      clock_out: calendar.at(day, 16.5),
      hourly_rate: RATES[person],
      ...more,
    })
    lunches.push({ time_entry_id: id, start_at: calendar.at(day, 12), end_at: calendar.at(day, 12.5) })
  }
  for (let day = thisMonday - 7; day < 0; day++) {
    if ([0, 6].includes(weekdayOf(calendar.day(day)))) continue
    const early = day < thisMonday
    add('manager', day)
    if (day === thisMonday - 6) add('tech', day, { id: SHIFT.corrected, clock_out: calendar.at(day, 17) })
    else add('tech', day, early ? { approved_at: calendar.past(thisMonday, 9) } : {})
    if (day === thisMonday - 5) {
      add('tech2', day, { id: SHIFT.estimated, clock_out: calendar.at(day, 16), estimated: true })
    } else if (day < -1) add('tech2', day)
  }
  // Clocked in yesterday and never out.
  shifts.push({
    id: SHIFT.leftOpen,
    employee_id: EMPLOYEE.tech2,
    clock_in: calendar.at(-1, 7.5),
    clock_out: null,
    hourly_rate: RATES.tech2,
  })
  await insert(db, 'time_entries', own(shifts))
  await insert(db, 'time_breaks', own(lunches))
  const corrected = { clock_in: calendar.at(thisMonday - 6, 7.75), hourly_rate: RATES.tech }
  await insert(
    db,
    'time_entry_edits',
    own([
      {
        time_entry_id: SHIFT.corrected,
        kind: 'shift',
        action: 'update',
        before: { ...corrected, clock_out: calendar.at(thisMonday - 6, 20) },
        after: { ...corrected, clock_out: calendar.at(thisMonday - 6, 17) },
        by_email: 'manager@example.com',
        created_at: calendar.past(thisMonday - 5, 9),
      },
    ]),
  )
  await seedWork(db, calendar, plans)
  await seedDrives(db, calendar)
  await seedPayReport(db, calendar, thisMonday - 7, shifts, plans)
}

/** Who worked on a job, and how long. */
async function seedWork(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  await db.exec('delete from job_work_sessions')
  await insert(
    db,
    'job_work_sessions',
    own(
      plans.flatMap(({ id, day = 0, hour = 8, status, people = [], more }) => {
        if (more?.source === JOB_SOURCE.imported || (status !== 'Completed' && status !== 'In Progress')) return []
        return people.map((person) => ({
          job_id: id,
          employee_id: EMPLOYEE[person],
          started_at: calendar.past(day, hour + 0.1),
          ended_at: status === 'Completed' ? calendar.at(day, hour + 2.75) : null,
          hourly_rate: person in RATES ? RATES[person as Clocked] : null,
          commission_pct: COMMISSIONS[person] ?? null,
        }))
      }),
    ),
  )
}

async function seedDrives(db: Database, calendar: Calendar): Promise<void> {
  const { mainShop, delgado } = PLACES
  const leg = (person: Clocked, day: number, hour: number, more: Row): Row => ({
    employee_id: EMPLOYEE[person],
    day: calendar.day(day),
    sent_at: calendar.past(day, hour),
    ...more,
  })
  await insert(
    db,
    'drive_legs',
    own([
      leg('tech', -3, 8.6, {
        job_id: JOB.paidByCard,
        kind: 'omw',
        minutes: 14,
        miles: 4.2,
        from_lat: mainShop.lat,
        from_lng: mainShop.lng,
        to_text: delgado.address,
      }),
      leg('tech', -3, 12.6, {
        job_id: JOB.paidByCard,
        kind: 'return',
        minutes: 16,
        miles: 4.2,
        from_lat: delgado.lat,
        from_lng: delgado.lng,
        to_text: mainShop.address,
      }),
      leg('tech2', -12, 8.5, { job_id: JOB.pastDue, kind: 'omw', minutes: 20, to_text: PLACES.ruth.address }),
    ]),
  )
}

/** Last week's sheet of one technician, as it was reported on Monday. */
async function seedPayReport(
  db: Database,
  calendar: Calendar,
  monday: number,
  shifts: readonly Row[],
  plans: readonly Plan[],
): Promise<void> {
  const inWeek = (day: number | undefined) => day !== undefined && day >= monday && day < monday + 7
  const minutes = shifts
    .filter((shift) => shift.employee_id === EMPLOYEE.tech && String(shift.clock_in) < calendar.at(monday + 7, 0))
    .reduce(
      (sum, shift) => sum + (Date.parse(String(shift.clock_out)) - Date.parse(String(shift.clock_in))) / 60_000,
      0,
    )
  const lunch = 5 * 30
  const jobs = plans.filter((plan) => plan.status === 'Completed' && inWeek(plan.day) && plan.people?.includes('tech'))
  const sold = jobs.flatMap((plan) => plan.lines).reduce((sum, line) => sum + line.entry.price, 0)
  const hourly = Math.round(((minutes - lunch) / 60) * RATES.tech * 100) / 100
  const commission = Math.round(sold * 10) / 100
  await insert(
    db,
    'pay_reports',
    own([
      {
        employee_id: EMPLOYEE.tech,
        week_start: calendar.day(monday),
        reported_at: calendar.past(monday + 7, 9),
        reported_by: 'owner@example.com',
        data: {
          week_start: calendar.day(monday),
          week_end: calendar.day(monday + 6),
          shift_minutes: minutes,
          lunch_minutes: lunch,
          driving_minutes: 0,
          job_minutes: jobs.length * 159,
          jobs: jobs.length,
          hourly: { amount: hourly, parts: [{ rate: RATES.tech, minutes: minutes - lunch }] },
          commission,
          sale_commission: 0,
          tips: 0,
          total: Math.round((hourly + commission) * 100) / 100,
          not_set: [],
        },
      },
    ]),
  )
}
