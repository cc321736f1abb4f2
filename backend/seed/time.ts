/*
 * Fills four weeks of working time: shifts with their lunches, one correction, the work on each
 * job, the drives, and a pay report. Days are offsets from today, zero being today and negative
 * ones the past. Shifts are collected in memory and written before the breaks and the correction
 * that refer to their ids. The pay report comes last because it is worked out from rows read back
 * out of the database, so it agrees with what was seeded before it.
 */
import { DEMO_ID } from '../../src/shared/platform/demo-tenant.ts'
import { JOB_SOURCE } from '../../src/shared/rules/jobs/job-source.ts'
import { weekOf } from '../../src/shared/rules/pay/hours.ts'
import { reportSnapshot } from '../../src/shared/rules/pay/pay-sheet.ts'
import { weekCards } from '../../src/shared/rules/pay/timesheet-card.ts'
import { daysBetween, weekdayOf, weekStartOf } from '../../src/shared/rules/time/days.ts'
import { EMPLOYEE, JOB, SHIFT, seedId } from './ids.ts'
import { PLACES } from './places.ts'
import type { Plan } from './plan.ts'
import { type Calendar, type Database, insert, type Row } from './rows.ts'

/**
 * Whoever is missing here gets a null rate on shifts and sessions. The contractor has only a
 * commission, while tech has both.
 */
const RATES = { manager: 28, tech: 22, tech2: 20 } as const
const COMMISSIONS: Partial<Record<keyof typeof EMPLOYEE, number>> = { tech: 10, contractor: 35 }
type Clocked = keyof typeof RATES

/**
 * The tenant's id goes first, so a row that names its own business would keep it.
 */
const own = (rows: Row[]) => rows.map((row) => ({ business_id: DEMO_ID, ...row }))

/** The week on screen and those before it, as far as people look back. */
const WEEKS = 4

/** Shifts from 7:45 to 4:30 with half an hour for lunch, on every working day and on those with jobs. */
export async function seedTime(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  // Zero on a Monday and negative on other days, such as -2 on a Wednesday. The loop below then
  // starts at -23, the Monday three weeks before this one.
  const thisMonday = daysBetween(calendar.today, weekStartOf(calendar.today, 'mon'))
  const shifts: Row[] = []
  const lunches: Row[] = []
  // Generated ids count on from the number of shifts so far, so adding a shift in the middle
  // renumbers those after it. A shift that must be found again gets a fixed id through "more", and
  // its lunch follows that id.
  const add = (person: keyof typeof EMPLOYEE, day: number, more: Row = {}) => {
    const id = String(more.id ?? seedId(20, 101 + shifts.length))
    shifts.push({
      id,
      employee_id: EMPLOYEE[person],
      clock_in: calendar.at(day, 7.75),
      clock_out: calendar.at(day, 16.5),
      hourly_rate: person in RATES ? RATES[person as Clocked] : null,
      ...more,
    })
    lunches.push({ time_entry_id: id, start_at: calendar.at(day, 12), end_at: calendar.at(day, 12.5) })
  }
  const hasJob = (person: keyof typeof EMPLOYEE, day: number) =>
    plans.some((plan) => plan.day === day && plan.status === 'Completed' && plan.people?.includes(person))
  // Counted from this week's Monday, -6 is last week's Tuesday, -5 its Wednesday and -3 its
  // Friday. These lie in the loop on whatever weekday the seed is made, so the special shifts
  // always exist. Today is left out and gets its shift below.
  for (let day = thisMonday - 7 * (WEEKS - 1); day < 0; day++) {
    const isWorkday = ![0, 6].includes(weekdayOf(calendar.day(day)))
    if (isWorkday) add('manager', day)
    // This shift is added once, with its corrected end, whether or not a job was planned that day.
    // The "else" keeps the ordinary shift from being added next to it.
    if (day === thisMonday - 6) add('tech', day, { id: SHIFT.corrected, clock_out: calendar.at(day, 17) })
    else if (isWorkday || hasJob('tech', day)) add('tech', day)
    // For tech2 the ordinary shifts stop before yesterday, because yesterday holds the shift that
    // was left open. Adding one there as well would make two shifts overlap.
    if (day === thisMonday - 5) {
      add('tech2', day, { id: SHIFT.estimated, clock_out: calendar.at(day, 16), estimated: true })
    } else if (day < -1 && (isWorkday || hasJob('tech2', day))) add('tech2', day)
    // Once he forgot to clock in.
    if (hasJob('contractor', day) && day !== thisMonday - 3) add('contractor', day, { clock_out: calendar.at(day, 18) })
  }
  // Just after midnight 7:45 still lies ahead, so this start goes through calendar.past where
  // finished days use calendar.at. The seed's test accepts no clock-in later than now.
  shifts.push({
    id: SHIFT.today,
    employee_id: EMPLOYEE.contractor,
    clock_in: calendar.past(0, 7.75),
    clock_out: null,
  })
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
  // What both sides of the edit share. It has to repeat the shift's own start and rate, and the
  // end in "after" has to be the 17:00 stored on the shift. The edit thus cut the day from 12.25
  // hours to 9.25, before lunch.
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
  await seedPayReport(db, calendar, thisMonday - 7)
}

/** Who worked on a job, and how long. */
async function seedWork(db: Database, calendar: Calendar, plans: readonly Plan[]): Promise<void> {
  // Sessions already in the table go, of whatever business, so that those built from the plans are
  // the only ones.
  await db.exec('delete from job_work_sessions')
  await insert(
    db,
    'job_work_sessions',
    own(
      plans.flatMap(({ id, day = 0, hour = 8, status, people = [], more }) => {
        // Imported jobs and those that nobody has started carry no sessions.
        if (more?.source === JOB_SOURCE.imported || (status !== 'Completed' && status !== 'In Progress')) return []
        // Work planned for 8 runs from 8:06 to 10:45. A job in progress has no end yet.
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

/** A drive to most finished jobs, as long as the way from the main shop; one without location, one with odd miles. */
async function seedDrives(db: Database, calendar: Calendar): Promise<void> {
  const { mainShop, delgado } = PLACES
  // The way is the straight distance times 1.3, rounded to a tenth. A place 0.1 degrees north of
  // the shop gives 6.9 * 1.3, so 9.0 miles and 6 + 18 = 24 minutes. Miles are null for the
  // past-due job and ten times too long where the job number divides by 23. Job numbers that
  // divide by 8 get no drive at all.
  await db.query(
    `insert into drive_legs (business_id, employee_id, job_id, kind, day, sent_at, minutes, miles, from_lat, from_lng, to_text)
    select business_id, assigned_to, id, 'omw', service_date, start_time - interval '25 minutes', 6 + way * 2,
      case id when $1 then null else way * case job_number % 23 when 0 then 10 else 1 end end,
      $2, $3, service_address
    from jobs, lateral (select round((1.3 * sqrt(((lat - $2) * 69) ^ 2 + ((lng - $3) * 53) ^ 2))::numeric, 1) as way) drive
    where status = 'Completed' and source = 'team' and location_type = 'field' and lat is not null
      and service_date >= $4 and job_number % 8 <> 0`,
    [JOB.pastDue, mainShop.lat, mainShop.lng, calendar.day(-28)],
  )
  await insert(
    db,
    'drive_legs',
    own([
      {
        employee_id: EMPLOYEE.tech,
        job_id: JOB.paidByCard,
        kind: 'return',
        day: calendar.day(-3),
        sent_at: calendar.past(-3, 12.6),
        minutes: 16,
        miles: 4.2,
        from_lat: delgado.lat,
        from_lng: delgado.lng,
        to_text: mainShop.address,
      },
    ]),
  )
}

/** Last week's sheet of one technician, as the console reported it on Monday. */
async function seedPayReport(db: Database, calendar: Calendar, monday: number): Promise<void> {
  const week = weekOf(calendar.day(monday))
  const read = async <T>(sql: string): Promise<T[]> => {
    // Going through to_json gives the pay rules numbers and date strings as JSON has them, instead
    // of the driver's own types. The query is wrapped as a subquery, so it must be a single select
    // without a semicolon.
    const { rows } = await db.query<{ row: T }>(`select to_json(found) as row from (${sql}) found`)
    return rows.map(({ row }) => row)
  }
  const mine = `employee_id = '${EMPLOYEE.tech}'`
  const jobs = `select * from jobs where service_date between '${week.start}' and '${week.end}'`
  const ofJobs = `job_id in (select id from (${jobs}) jobs)`
  // Some tables are handed over whole and the entries are not cut to the week, so weekCards has to
  // pick what belongs to the week and the person. The left join keeps items that have no
  // commission of their own.
  const { cards } = weekCards(
    {
      week,
      emps: await read(`select * from employees where id = '${EMPLOYEE.tech}'`),
      empPay: await read('select * from employee_pay'),
      entries: await read(`select * from time_entries where ${mine} order by clock_in`),
      breaks: await read('select * from time_breaks'),
      jobs: await read(jobs),
      items: await read(`select item.*, commission_pct from job_items item
        left join job_item_commissions on job_item_id = item.id where ${ofJobs}`),
      jobPay: await read('select * from job_pay'),
      tips: await read(`select * from payments where payment_type = 'Tip' and ${ofJobs}`),
      sessions: await read('select * from job_work_sessions'),
      legs: await read(`select * from drive_legs where day between '${week.start}' and '${week.end}'`),
    },
    { track_hours: true, calculate_commissions: true },
    calendar.now.toISOString(),
  )
  // The Monday passed in is last week's, so seven days later is this week's Monday at 9:00. Early
  // on a Monday that is still ahead, hence calendar.past.
  await insert(
    db,
    'pay_reports',
    own(
      cards.map((card) => ({
        employee_id: card.e.id,
        week_start: week.start,
        reported_at: calendar.past(monday + 7, 9),
        reported_by: 'owner@example.com',
        data: reportSnapshot(card, false),
      })),
    ),
  )
}
