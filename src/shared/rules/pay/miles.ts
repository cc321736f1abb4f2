/*
 * Turns announced drives into two separate results. `week` sums one person's legs and, in a second
 * pass over the jobs, looks for completed ones that no announcement covers. `companyLog` picks one
 * drive per trip, words it with the job's details and marks implausible miles; its rows then go to
 * `totals` and `logCsv`, which read nothing else. The functions keep no state between calls and
 * leave the lists they are given unchanged.
 */
import { JOB_SOURCE } from '../jobs/job-source.ts'
import { jobNumberText } from '../jobs/job-words.ts'
import { pad2 } from '../time/clock.ts'
import { addDays, type Day, isWithin } from '../time/days.ts'
import { num } from '../values/cents.ts'
import { compareText, csvCell } from '../values/text.ts'
import type { BusinessWeek } from './hours.ts'
import type { DriveLeg, Numeric } from './pay-rows.ts'

/** Driving: a person's week of it, and the company's mileage log for taxes. Miles are counted, not paid: they have no rate. */

export interface Drive extends DriveLeg {
  /** Null when the drive was announced without a location. */
  miles?: Numeric
  from_lat?: Numeric
  from_lng?: Numeric
  to_text?: string | null
}

export interface DrivenJob {
  id: string
  job_number?: number | string | null
  assigned_employee_ids?: readonly string[] | null
  service_date?: string | null
  status?: string | null
  location_type?: string | null
  source?: string | null
}

export interface DrivingWeek {
  driveMinutes: number
  miles: number
  legs: number
  noLocation: number
  /** Job numbers of completed field jobs to which nobody announced a drive. */
  missingOmw: (number | string)[]
}

/**
 * Sums are rounded once, at the end, so that the rounding of single drives does not pile up.
 */
const round1 = (value: number) => Math.round(value * 10) / 10

/** "2:05" */
export function hm(minutes: unknown): string {
  // Rounded before it is split, or 59.5 minutes would read "0:60". Negative totals become 0.
  const total = Math.max(0, Math.round(num(minutes)))
  return `${Math.floor(total / 60)}:${pad2(total % 60)}`
}

export function week(
  legs: readonly Drive[],
  jobs: readonly DrivenJob[],
  employeeId: string,
  wk: BusinessWeek,
): DrivingWeek {
  const result: DrivingWeek = { driveMinutes: 0, miles: 0, legs: 0, noLocation: 0, missingOmw: [] }
  const announced = new Set<string>()
  for (const leg of legs) {
    // Must stay above the filter below: a co-worker's drive covers the job as well, and so does
    // one on the Sunday before a Monday job, which lies outside the week. Ways back do not count
    // as announcements.
    if (leg.kind === 'omw') announced.add(`${leg.job_id} ${leg.day?.slice(0, 10)}`)
    if (leg.employee_id !== employeeId || !isWithin(leg.day, wk.start, wk.end)) continue
    result.legs += 1
    result.driveMinutes += num(leg.minutes)
    // A leg without miles still adds to `legs` and `driveMinutes`; it is counted here so that the
    // sum of miles can be seen to be incomplete.
    if (leg.miles == null) result.noLocation += 1
    else result.miles += num(leg.miles)
  }
  result.miles = round1(result.miles)
  for (const job of jobs) {
    if (job.status !== 'Completed' || job.location_type === 'shop' || job.source === JOB_SOURCE.imported) continue
    if (!job.assigned_employee_ids?.includes(employeeId) || !isWithin(job.service_date, wk.start, wk.end)) continue
    const day = (job.service_date ?? '').slice(0, 10)
    // For an early job the drive may have been announced the evening before.
    const covered = announced.has(`${job.id} ${day}`) || announced.has(`${job.id} ${addDays(day, -1)}`)
    // A covered job is passed over, and so is one without a number, which the list could not name.
    if (!covered && job.job_number != null) result.missingOmw.push(job.job_number)
  }
  return result
}

export interface LoggedJob {
  job_number?: number | string | null
  customer_name?: string | null
  address?: string | null
}

export interface MileageLogRow {
  date: Day
  from: string
  to: string
  purpose: string
  miles: number | null
  sentAt: string | null
  /** The miles do not fit the drive time. */
  check: boolean
}

/**
 * An average above this marks the row: 30 miles in 20 minutes are 90 an hour. Exactly 80 still
 * passes.
 */
const FASTEST_MPH = 80

/**
 * Without minutes no speed can be worked out, so anything over one mile is odd.
 */
function isOdd(miles: number, minutes: number): boolean {
  return minutes > 0 ? miles / (minutes / 60) > FASTEST_MPH : miles > 1
}

function startOf(leg: Drive, job: LoggedJob | undefined): string {
  // A way back begins at the job, so coordinates on the leg are not used for it.
  if (leg.kind === 'return') return job?.address || 'Last job'
  if (leg.from_lat == null || leg.from_lng == null) return 'Previous location'
  // Two decimals name an area, not somebody's doorstep.
  return `${num(leg.from_lat).toFixed(2)}, ${num(leg.from_lng).toFixed(2)}`
}

function purposeOf(leg: Drive, job: LoggedJob | undefined): string {
  const number = job?.job_number ? `Job #${jobNumberText(job.job_number)}` : 'Job'
  const customer = job?.customer_name ? ` · ${job.customer_name}` : ''
  return `${number}${customer}${leg.kind === 'return' ? ' · back to the shop' : ''}`
}

/** Every trip once: of people who rode together, the drive announced first stands for it. */
export function companyLog(
  legs: readonly Drive[],
  jobsById: Readonly<Record<string, LoggedJob>>,
  from: Day,
  to: Day,
): MileageLogRow[] {
  const trips = new Map<string, Drive>()
  const inRange = legs.filter((leg) => isWithin(leg.day, from, to))
  // `filter` has made a new array, so sorting in place does not reorder the caller's legs. The
  // order matters: the first leg of a trip wins below.
  for (const leg of inRange.sort((a, b) => compareText(a.sent_at, b.sent_at))) {
    // The employee is left out of the key on purpose of sharing: two people bound for one job on
    // one day make one trip. The kind keeps the way back apart from the way there.
    const trip = `${leg.kind} ${leg.job_id ?? ''} ${leg.day?.slice(0, 10)}`
    if (!trips.has(trip)) trips.set(trip, leg)
  }
  const log = [...trips.values()].map((leg): MileageLogRow => {
    // A job absent from the map still gives a row, worded "Job" and, for a way back, "Last job".
    const job = leg.job_id ? jobsById[leg.job_id] : undefined
    const miles = leg.miles == null ? null : num(leg.miles)
    return {
      date: (leg.day ?? '').slice(0, 10),
      from: startOf(leg, job),
      to: leg.to_text || job?.address || '',
      purpose: purposeOf(leg, job),
      miles,
      sentAt: leg.sent_at ?? null,
      check: miles !== null && miles > 0 && isOdd(miles, num(leg.minutes)),
    }
  })
  // The trips come in order of sending, which need not be the order of their days, so the day is
  // compared first.
  return log.sort((a, b) => compareText(a.date, b.date) || compareText(a.sentAt, b.sentAt))
}

export function totals(log: readonly MileageLogRow[]): { miles: number; trips: number } {
  return { miles: round1(log.reduce((sum, row) => sum + (row.miles ?? 0), 0)), trips: log.length }
}

/**
 * Rows are rounded one by one here, but `totals` rounds the sum: two drives of 1.04 miles show 1.0
 * each and total 2.1. Unknown miles leave the cell empty instead of claiming 0.
 */
export function logCsv(log: readonly MileageLogRow[]): string {
  const lines = log.map((row) =>
    [
      ...[row.date, row.from, row.to, row.purpose].map(csvCell),
      row.miles === null ? '' : round1(row.miles).toFixed(1),
    ].join(','),
  )
  return ['Date,From,To,Business purpose,Miles', ...lines].join('\n')
}
