/**
 * Fills a large business and times what runs at every redraw or keystroke. Each figure is the median of many runs and
 * has to fit into one frame.
 */

import { rowsOfJob } from '../src/admin/calendar/time-line.ts'
import * as TovrenaCal from '../src/shared/rules/calendar/calendar.ts'
import { calendarKpis } from '../src/shared/rules/calendar/calendar-kpis.ts'
import { layLanes } from '../src/shared/rules/calendar/calendar-lanes.ts'
import {
  agendaDays,
  daySlots,
  eventsByDay,
  jobsByDay,
  monthCell,
} from '../src/shared/rules/calendar/calendar-layout.ts'
import { categoryFinder } from '../src/shared/rules/catalog/catalog-index.ts'
import * as TovrenaLists from '../src/shared/rules/lists/lists.ts'
import { adminSearch } from '../src/shared/rules/lists/search.ts'
import * as TovrenaPrefs from '../src/shared/rules/settings/prefs.ts'

const FRAME_MS = 16
const RUNS = 60
const JOBS = 20_000
const CUSTOMERS = 8000
const EVENTS = 500

const FIRST = ['José', 'Ann', 'Marcus', 'Priya', 'Chloë', 'Dwayne', 'Lena', 'Tom']
const LAST = ['Abel', 'Ortiz', 'Cole', 'Núñez', 'Smith', 'Walker', 'Brandt']
const PACKAGES = ['Essential Detail', 'Premium Detail', 'Interior Only', 'Exterior Only']
const VEHICLES = ['Cars/Sedans', 'Small Trucks', 'Minivans', 'Large SUVs/Trucks']
const TIMES = ['8:00 AM', '9:30 AM', '1:00 PM', '3:15 PM']

/**
 * Goes round the list, so a running number of any size fits: with seven last names, 10 gives the
 * one at index 3. `n` has to be whole and not negative, and the list not empty.
 */
const pick = <T>(list: readonly T[], n: number) => list[n % list.length]!

/**
 * The first name changes with each customer, the last name after every eight, so customer 10 is
 * "Marcus Ortiz 10". The number at the end keeps the names apart.
 */
const customers = Array.from({ length: CUSTOMERS }, (_, n) => ({
  key: `person${n}@example.test`,
  id: `c${n}`,
  name: `${pick(FIRST, n)} ${pick(LAST, n >> 3)} ${n}`,
  email: `person${n}@example.test`,
  phone: `(404) 555-${String(n).padStart(4, '0')}`,
}))

/**
 * A fixed Monday, 9 March 2026 (months count from 0), amid the dates of the jobs, so that the
 * figures don't depend on the day of the run.
 */
const today = new Date(2026, 2, 9)
/**
 * `Date` carries days over into later months, so `n % 730` walks through 2025 and 2026 and puts 27
 * or 28 jobs on each day; n = 59 falls on 1 March 2025.
 */
const jobs = Array.from({ length: JOBS }, (_, n) => {
  // Steps of seven reach all 8000 customers, as the two numbers share no divisor, and each gets
  // two or three jobs. For n = 1200 it is 8400 % 8000, customer c400.
  const customer = pick(customers, n * 7)
  return {
    jobNumber: String(n + 1).padStart(3, '0'),
    customerId: customer.id,
    customer,
    date: new Date(2025, 0, 1 + (n % 730)),
    time: pick(TIMES, n),
    status: pick(TovrenaCal.STATUSES, n),
    source: n % 3 ? 'team' : 'online_booking',
    category: pick(['full', 'full', 'interior', 'exterior'], n),
    service: pick(PACKAGES, n),
    vehicleType: pick(VEHICLES, n >> 2),
    address: `${n} Elm Street, Decatur, GA 30030`,
    assignedEmployeeIds: [`e${n % 5}`],
    addons: n % 2 ? [{ name: 'Pet Hair Removal', price: 50, duration_minutes: 15 }] : [],
    // Jobs from before priced lines have none.
    items: n % 4 ? [{ name: pick(PACKAGES, n), qty: 1, unit_price: 208.99 }] : [],
    subtotal: 208.99,
    addonsTotal: n % 2 ? 50 : 0,
    total: 258.99,
    payments: [{ label: 'Deposit', amount: 52.25 }],
  }
})

/**
 * 500 events on the 365 days of 2026, so the first 135 days get two. Every fourth is for the whole
 * day and still carries a time.
 */
const events = Array.from({ length: EVENTS }, (_, n) => ({
  date: new Date(2026, 0, 1 + (n % 365)),
  time: pick(TIMES, n),
  allDay: n % 4 === 0,
}))

const packages = (...entries: [string, string][]) => new Map(entries.map(([key, label]) => [key, { label }]))
const catalog: TovrenaCal.CategoryIndex = new Map([
  ['full', { label: 'Full Detail', packages: packages(['essential', PACKAGES[0]!], ['premium', PACKAGES[1]!]) }],
  ['interior', { label: 'Interior Only', packages: packages(['interior', PACKAGES[2]!]) }],
  ['exterior', { label: 'Exterior Only', packages: packages(['exterior', PACKAGES[3]!]) }],
])
/**
 * One row for each of the four packages with each of the four vehicle types, 16 in all. The place
 * of the type sets the duration: 120, 150, 180 or 210 minutes.
 */
const services = [...catalog].flatMap(([category, { packages: inCategory }]) =>
  [...(inCategory ?? new Map()).keys()].flatMap((key) =>
    VEHICLES.map((vehicle_type, n) => ({ category, package: key, vehicle_type, duration_minutes: 120 + n * 30 })),
  ),
)

/**
 * Spans both years of the jobs, so none of them lies outside it.
 */
const year = { start: new Date(2025, 0, 1), end: new Date(2026, 11, 31) }
const month = { start: new Date(2026, 2, 1), end: new Date(2026, 2, 31) }
/**
 * Called inside the cases, so their times include this filtering and the making of a new category
 * finder.
 */
const visible = (period: { start: Date; end: Date }) =>
  TovrenaCal.visibleJobs(jobs, {
    ...period,
    showQuotes: true,
    hide: { status: ['Cancelled'], source: [], category: ['exterior'] },
    categoryOf: categoryFinder(catalog),
  })

const slots = TovrenaPrefs.timeSlots()
const durationOf = TovrenaCal.durationRule(services, catalog)
const rowsOf = rowsOfJob(slots)
/** Many jobs within one month. */
const crowded = jobs.slice(0, 5000).map((job, n) => ({ ...job, date: new Date(2026, 2, 1 + (n % 31)) }))

/**
 * Made from the whole lists before any clock runs, so the cases time a query and not its
 * preparation. Sorting has a case of its own.
 */
const findJobs = TovrenaLists.jobFinder(TovrenaLists.sortJobs(jobs, 'desc'))
const findCustomers = TovrenaLists.customerFinder(customers, TovrenaLists.jobsByCustomer(jobs))
const search = adminSearch(customers, jobs)

/**
 * The key is what gets printed. The cases share the same lists and run in this order, 60 times
 * each, so one that changed a list would shift the figures after it.
 */
const cases: Record<string, () => unknown> = {
  'period totals, every job': () => TovrenaCal.periodTotals(visible(year), services, catalog),
  'line item breakdown, every job': () => TovrenaCal.lineItemBreakdown(visible(year)),
  'calendar figures of today and this week': () => calendarKpis(jobs, today, 'mon'),
  'month of jobs and events': () => [jobsByDay(visible(month)), eventsByDay(events, month)],
  'month view with 160 jobs a day': () => [...jobsByDay(crowded).values()].map((day) => monthCell(day, events)),
  'week view: side by side, and in slots': () =>
    [...jobsByDay(crowded).values()]
      .slice(0, 7)
      .map((day) => [
        layLanes(day.map((job) => rowsOf(job.time, durationOf(job)))),
        daySlots(day, events.slice(0, 5), slots),
      ]),
  'agenda of a month': () => agendaDays(visible(month), events, month),
  'jobs list: chip and counts': () => [TovrenaLists.countByStatus(jobs), findJobs({ status: 'Completed' })],
  'jobs list: search': () => findJobs({ query: 'jose' }),
  'jobs list: order of every job': () => TovrenaLists.sortJobs(jobs, 'desc'),
  'customers list: stage and search': () => findCustomers({ stage: 'existing', query: 'abel' }),
  'global search: name': () => search('jose'),
  'global search: phone': () => search('555-01'),
}

/**
 * Sorts the 60 times and takes index 30, the upper of the two in the middle. A few slow first
 * runs, before the engine has optimised the code, thus hardly count. `run` isn't awaited, so a
 * case has to do its work at once.
 */
function medianMs(run: () => unknown): number {
  const times = Array.from({ length: RUNS }, () => {
    const start = performance.now()
    run()
    return performance.now() - start
  })
  return times.sort((a, b) => a - b)[RUNS >> 1]!
}

console.log(`${JOBS} jobs, ${CUSTOMERS} customers, ${EVENTS} events; one frame is ${FRAME_MS} ms`)
for (const [name, run] of Object.entries(cases)) {
  const ms = medianMs(run)
  console.log(`${ms > FRAME_MS ? 'SLOW' : ' ok '} ${ms.toFixed(2).padStart(7)} ms  ${name}`)
  // The cases after a slow one still run. Where `bench-console.ts` imports this module, the exit
  // code is that of the whole run.
  if (ms > FRAME_MS) process.exitCode = 1
}
