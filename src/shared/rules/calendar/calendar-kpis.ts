import { normalizeStatus } from '../jobs/job-status.ts'
import { dayNumber } from '../time/days.ts'
import type { WeekStart } from '../time/week.ts'
import { num, round2 } from '../values/cents.ts'
import { weekPeriod } from './calendar-period.ts'

/** The figures above the calendar. They describe today and this week, whatever the calendar shows. */

interface KpiJob {
  date: Date
  /** Not scheduled yet: stands on the calendar's today, but brings nothing in today. */
  undated?: boolean
  status?: string | null
  total?: number | null
}

/**
 * Work that is planned counts before it is done, other than in Analytics (`isCompleted`) and in pay (`moneyJob`). What
 * counts in the total of the period that is shown: `counts` in calendar.ts.
 */
const isPlanned = (job: Omit<KpiJob, 'date'>) => !job.undated && normalizeStatus(job.status) !== 'Cancelled'

/** What the jobs bring in; the money display rounds. */
export const periodRevenue = (jobs: readonly Omit<KpiJob, 'date'>[]): number =>
  jobs.filter(isPlanned).reduce((revenue, job) => revenue + num(job.total), 0)

export interface CalendarKpis {
  todayRevenue: number
  weekRevenue: number
  jobsToday: number
  quotes: number
}

export function calendarKpis(jobs: readonly KpiJob[], today: Date, weekStart: WeekStart): CalendarKpis {
  const week = weekPeriod(today, weekStart)
  const first = dayNumber(week.start)
  const last = dayNumber(week.end)
  const todayNumber = dayNumber(today)
  const kpis = { todayRevenue: 0, weekRevenue: 0, jobsToday: 0, quotes: 0 }
  for (const job of jobs) {
    if (normalizeStatus(job.status) === 'Quote') kpis.quotes += 1
    if (!isPlanned(job)) continue
    const day = dayNumber(job.date)
    if (day >= first && day <= last) kpis.weekRevenue += num(job.total)
    if (day === todayNumber) {
      kpis.todayRevenue += num(job.total)
      kpis.jobsToday += 1
    }
  }
  return { ...kpis, todayRevenue: round2(kpis.todayRevenue), weekRevenue: round2(kpis.weekRevenue) }
}
