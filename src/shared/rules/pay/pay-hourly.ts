import { type Interval, merge, span, subtract } from '../time/intervals.ts'
import { roundDecimal } from '../values/cents.ts'
import {
  type EmployeePay,
  empRow,
  type JobPay,
  known,
  type Numeric,
  payRow,
  presentRows,
  type Rows,
  type WorkSession,
  wholeMinutes,
} from './pay-rows.ts'
import type { PaidSpan } from './pay-shifts.ts'

/**
 * Hourly pay: every paid minute counts once. Minutes worked on a job that has its own rate for the person are paid at
 * that rate, all others at the rate of their shift.
 */

export interface HourlyPart {
  /** Dollars an hour, or null when not set. */
  rate: number | null
  minutes: number
}

export interface HourlyPay {
  /** What is known; null when nothing is. */
  amount: number | null
  parts: HourlyPart[]
  notSet: boolean
}

interface RateGroup {
  rate: number | null
  /** Time not yet priced at a job's rate. */
  left: Interval[]
  /** Minutes not yet priced at a job's rate. */
  minutes: number
}

/** The shift time of each normal rate. Where shifts overlap, the one that started earlier has the time. */
function groupByRate(spans: Rows<PaidSpan | null | undefined>, normalRate: Numeric): RateGroup[] {
  const byRate = new Map<number | null, Interval[]>()
  const sorted = presentRows(spans)
    .map(({ start, end, ...own }) => ({
      rate: 'rate' in own ? known(own.rate) : known(normalRate),
      time: [Date.parse(start), Date.parse(end)] as const,
    }))
    .sort((a, b) => a.time[0] - b.time[0])
  for (const { rate, time } of sorted) byRate.set(rate, [...(byRate.get(rate) ?? []), time])
  let claimed: Interval[] = []
  return [...byRate].map(([rate, times]) => {
    const left = subtract(merge(times), claimed)
    claimed = [...claimed, ...left]
    return { rate, left, minutes: wholeMinutes(span(left)) }
  })
}

/** Takes a session's time out of the groups and returns its minutes. */
function claim(groups: RateGroup[], session: Interval): number {
  let minutes = 0
  for (const group of groups) {
    const rest = subtract(group.left, merge([session]))
    const taken = wholeMinutes(span(group.left) - span(rest))
    group.left = rest
    group.minutes = Math.max(0, group.minutes - taken)
    minutes += taken
  }
  return minutes
}

/** What somebody's work on a job is paid without a rate of its own: that of its time, and today's while there is none. */
export const normalRate = (sessions: Rows<WorkSession>, employeePay: Rows<EmployeePay>, employeeId: string) =>
  known(
    (presentRows(sessions).findLast((session) => session.employee_id === employeeId) ?? empRow(employeePay, employeeId))
      ?.hourly_rate,
  )

export function hourlyPay(
  spans: Rows<PaidSpan | null | undefined>,
  sessions: Rows<WorkSession | null | undefined>,
  jobPay: Rows<JobPay | null | undefined>,
  normalRate: Numeric,
  employeeId: string | null,
): HourlyPay {
  const groups = groupByRate(spans, normalRate)
  const pay = presentRows(jobPay)
  const minutesByRate = new Map<number | null, number>()
  const add = (rate: number | null, minutes: number) => {
    if (minutes > 0) minutesByRate.set(rate, (minutesByRate.get(rate) ?? 0) + minutes)
  }

  const worked = presentRows(sessions)
    .filter((session) => session.started_at && (employeeId == null || session.employee_id === employeeId))
    .map((session) => ({ session, start: Date.parse(session.started_at ?? '') }))
    .sort((a, b) => a.start - b.start)
  for (const { session, start } of worked) {
    const rate = known(payRow(pay, session.job_id, session.employee_id)?.hourly_rate)
    if (rate === null) continue
    const end = session.ended_at ? Date.parse(session.ended_at) : Number.POSITIVE_INFINITY
    add(rate, claim(groups, [start, end]))
  }
  for (const group of groups) add(group.rate, group.minutes)

  const parts = [...minutesByRate].map(([rate, minutes]) => ({ rate, minutes }))
  const priced = parts.flatMap(({ rate, minutes }) => (rate === null ? [] : [(minutes / 60) * rate]))
  const notSet = minutesByRate.has(null)
  const anyRate = known(normalRate) !== null || groups.some((group) => group.rate !== null)
  const nothingWorked = !notSet && anyRate ? 0 : null
  const amount = priced.length > 0 ? roundDecimal(priced.reduce((sum, pay) => sum + pay, 0)) : nothingWorked
  return { amount, parts, notSet }
}
