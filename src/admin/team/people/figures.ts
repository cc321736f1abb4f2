import type { EmployeeRecord } from '../../../shared/business/records/employee.ts'
import { employeeFullName } from '../../../shared/business/records/employee.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { type ClockedTime, doubtAbout } from '../../../shared/rules/pay/unconfirmed.ts'
import { datePlusDays, dayNumber } from '../../../shared/rules/time/days.ts'
import { weekStartDate } from '../../../shared/rules/time/week.ts'
import { compareText } from '../../../shared/rules/values/text.ts'

/** What the team's cards and profiles say about people, worked out from rows. */

export interface Shift extends ClockedTime {
  id: string
  employee_id: string
  clock_in: string
  clock_out: string | null
}

/** In whole minutes, so that the team's sum is that of its people. */
export interface Hours {
  week: number
  month: number
  /** Since when the person is on the clock. */
  since: string | null
}

const NO_HOURS: Hours = { week: 0, month: 0, since: null }

export function periodsOf(today: Date, weekStart: string) {
  return { week: weekStartDate(today, weekStart), month: new Date(today.getFullYear(), today.getMonth(), 1) }
}

const MINUTE_MS = 60_000

/** Clocked hours, lunches included. A shift counts whole where it began, an open one until now; none that is in doubt. */
export function hoursRule(shifts: readonly Shift[], from: ReturnType<typeof periodsOf>, now: number) {
  const sums = new Map<string, Hours>()
  const moment = new Date(now).toISOString()
  for (const shift of shifts) {
    if (doubtAbout(shift, moment)) continue
    const { employee_id, clock_in, clock_out } = shift
    const sum = sums.get(employee_id) ?? { ...NO_HOURS }
    const start = Date.parse(clock_in)
    const minutes = Math.max(0, (clock_out ? Date.parse(clock_out) : now) - start) / MINUTE_MS
    if (start >= from.week.getTime()) sum.week += minutes
    if (start >= from.month.getTime()) sum.month += minutes
    if (!clock_out) sum.since = clock_in
    sums.set(employee_id, sum)
  }
  return (id: string): Hours => {
    const { week, month, since } = sums.get(id) ?? NO_HOURS
    return { week: Math.round(week), month: Math.round(month), since }
  }
}

export const contactLine = ({ phone, email }: EmployeeRecord) => `${phone || '—'} · ${email}`

const FIRST_ROLES = ['Owner', 'Manager', 'Technician']

/** People by role, the usual roles first, each group by name. */
export function byRole(people: readonly EmployeeRecord[]): [role: string, people: EmployeeRecord[]][] {
  const roles = [...new Set(people.map(({ role }) => role))]
  const others = roles.filter((role) => !FIRST_ROLES.includes(role)).sort(compareText)
  const order = [...FIRST_ROLES.filter((role) => roles.includes(role)), ...others]
  const byName = (a: EmployeeRecord, b: EmployeeRecord) => employeeFullName(a).localeCompare(employeeFullName(b))
  return order.map((role) => [role, people.filter((person) => person.role === role).sort(byName)])
}

/** The jobs of the seven days from that one on. Quotes without a day are in no week. */
export function jobsOfWeek(jobs: readonly JobRecord[], first: Date): JobRecord[] {
  const [from, to] = [dayNumber(first), dayNumber(datePlusDays(first, 6))]
  return jobs.filter((job) => !job.undated && dayNumber(job.date) >= from && dayNumber(job.date) <= to)
}

const WEEK_MS = 7 * 24 * 60 * MINUTE_MS

export function jobsPerWeek(jobs: number, since: Date, today: Date): string {
  const weeks = Math.round((today.getTime() - since.getTime()) / WEEK_MS)
  return (jobs / Math.max(1, weeks || 1)).toFixed(1)
}
