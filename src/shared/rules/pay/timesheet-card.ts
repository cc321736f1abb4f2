import { jobNumberText } from '../jobs/job-words.ts'
import { addedOnSite } from '../money/job-balance.ts'
import { type Day, isWithin, shortDayLabel } from '../time/days.ts'
import { type Interval, merge, span, subtract } from '../time/intervals.ts'
import { roundDecimal } from '../values/cents.ts'
import { type BusinessWeek, type ClockedShift, dayOf, hours, LONG_SHIFT_HOURS, type WeekHours } from './hours.ts'
import { type Drive, type DrivenJob, type DrivingWeek, week as drivingWeek } from './miles.ts'
import { type HourlyPart, hourlyPay } from './pay-hourly.ts'
import {
  type Commission,
  isImported,
  jobCommission,
  moneyJob,
  saleCommission,
  sharedDriving,
  tipShares,
} from './pay-jobs.ts'
import { type NotSetItem, openWork, payNotSet } from './pay-not-set.ts'
import {
  type EmployeePay,
  empRow,
  type JobLine,
  type JobPay,
  known,
  type Lunch,
  type Numeric,
  type Shift,
  type Tip,
  type WorkedJob,
  type WorkSession,
  wholeMinutes,
} from './pay-rows.ts'
import type { TimesheetRow } from './pay-sheet.ts'
import {
  type Activity,
  estimateShifts,
  type PaidSpan,
  paidSpans,
  type ShiftEstimate,
  shiftMinutes,
} from './pay-shifts.ts'
import { awaitsApproval } from './unconfirmed.ts'

/** What each person did and is owed in a week. A rate, percent or split that nobody set is never counted as 0. */

export interface TeamMember {
  id: string
  first_name?: string | null
  last_name?: string | null
  email?: string | null
  role?: string | null
  is_active?: boolean | null
}

export type WeekShift = Shift &
  ClockedShift & {
    /** What ended it in the person's place. */
    ended_with?: 'access' | 'tracking' | null
  }

export interface WeekJob extends WorkedJob, Pick<DrivenJob, 'job_number' | 'location_type'> {
  assigned_employee_ids: readonly string[]
  sold_by_ids: readonly string[]
  end_time?: string | null
  job_charges?: readonly { kind: string; amount: Numeric }[]
}

/** With what the work on site added: nobody is paid a commission on that. */
export const revenueOf = ({ total, job_charges }: WeekJob) => (known(total) ?? 0) + addedOnSite(job_charges)

export interface WeekRows {
  week: BusinessWeek
  /** Whoever gets a card, in the order of the cards. */
  emps: readonly TeamMember[]
  /** What people usually got in that week. */
  empPay: readonly EmployeePay[]
  entries: readonly WeekShift[]
  breaks: readonly Lunch[]
  /** Cancelled ones too. */
  jobs: readonly WeekJob[]
  items: readonly JobLine[]
  /** Also of jobs of other weeks on which somebody worked in this one. */
  jobPay: readonly JobPay[]
  tips: readonly Tip[]
  sessions: readonly WorkSession[]
  legs: readonly Drive[]
  /** Whose week was reported with commissions: they keep them when the business calculates none any more. */
  withCommissions?: ReadonlySet<string>
  /** The same of hours, by person: `estimatesOfSheet`. */
  estimatesReported?: ReadonlyMap<string, readonly string[]>
}

export interface TeamPrefs {
  track_hours: boolean
  calculate_commissions: boolean
}

/** One amount: what is known of it, whether something is missing, and whether it applies at all. */
export interface Figure {
  amount: number | null
  notSet: boolean
  na: boolean
}

/** A shift made of a past day's activity, for somebody who never clocked in. */
export interface DayEstimate extends ShiftEstimate {
  employee_id: string
}

export interface CountedJob {
  job: WeekJob
  /** Null when the business calculates no commissions. */
  commission: Commission | null
  tip: number | null
  imported: boolean
  /** Nobody knows when the person really stopped working on it. */
  isTimeOpen: boolean
}

export interface TimesheetCard {
  e: TeamMember
  week: BusinessWeek
  ep: EmployeePay | undefined
  h: WeekHours
  entries: WeekShift[]
  /** Of the shifts that count. */
  perEntry: Record<string, ReturnType<typeof shiftMinutes>>
  /** With lunches. */
  shiftMin: number
  lunchMin: number
  driving: number
  miles: DrivingWeek
  jobMin: number
  jobs: number
  revenue: number
  hourly: Figure
  hourlyParts: HourlyPart[]
  normal: number | null
  /** The normal rates that the person's shifts were begun with. */
  shiftRates: number[]
  commission: Figure
  commOn: boolean
  sale: Figure
  tips: Figure
  total: Figure
  jobsOut: CountedJob[]
  estimates: DayEstimate[]
  notSetNames: string[]
}

export function weekCards(
  rows: WeekRows,
  prefs: TeamPrefs,
  now: string,
): { cards: TimesheetCard[]; notSet: NotSetItem[] } {
  const index = indexOf(rows)
  const paysCommissions = (id: string) => prefs.calculate_commissions || Boolean(rows.withCommissions?.has(id))
  const cards = rows.emps.map((person) =>
    cardOf(person, rows, index, { ...prefs, calculate_commissions: paysCommissions(person.id) }, now),
  )
  const notSet = payNotSet(rows.week, {
    ...rows,
    jobs: index.activeJobs,
    employeePay: rows.empPay,
    missing: cards.flatMap((card) => card.h.missing),
    estimates: cards.flatMap((card) => card.estimates),
  }).filter((item) => !isOfCommission(item) || paysCommissions(item.employee_id))
  const numbers = new Map(rows.jobs.map((job) => [job.id, job.job_number]))
  for (const card of cards) {
    const own = notSet.filter((item) => item.employee_id === card.e.id)
    card.notSetNames = own.map((item) => notSetName(item, numbers.get(item.job_id ?? '')))
  }
  // Nobody can set a percent where the business calculates no commissions any more.
  return { cards, notSet: notSet.filter((item) => !isOfCommission(item) || prefs.calculate_commissions) }
}

const isOfCommission = ({ type }: NotSetItem) => type === 'commission' || type === 'sale'

/** First and last name; who has none is known by their mail address. */
export function memberName({ first_name, last_name, email }: Omit<TeamMember, 'id'>): string {
  return `${first_name ?? ''} ${last_name ?? ''}`.trim() || email || 'Employee'
}

export function timesheetRow(card: TimesheetCard): TimesheetRow {
  return {
    name: memberName(card.e),
    shiftMinutes: card.shiftMin,
    lunchMinutes: card.lunchMin,
    drivingMinutes: card.driving,
    jobMinutes: card.jobMin,
    jobs: card.jobs,
    revenue: card.revenue,
    hourlyPay: card.hourly.amount,
    commission: card.commission.amount,
    saleCommission: card.sale.amount,
    tips: card.tips.amount,
    total: card.total.amount,
    notSet: card.notSetNames.length,
  }
}

const NOT_SET_LABEL = {
  commission: 'Commission not set',
  sale: 'Sale commission not set',
  tip: 'Tip split not set',
  work: 'Work time not confirmed',
  rate: 'Normal hourly rate not set',
} as const

/** These names are stored with reported pay, and people read them in the Team app. */
export function notSetName(item: NotSetItem, jobNumber?: number | string | null): string {
  if (item.type === 'estimate' || item.type === 'clock_out') {
    const label = item.type === 'estimate' ? 'Estimated shift' : 'Missing clock-out'
    return `${label} · ${shortDayLabel(item.entry_day ?? '')}`
  }
  const label = item.reason === "custom tips don't match" ? "Custom tips don't add up" : NOT_SET_LABEL[item.type]
  return item.job_id ? `Job #${jobNumberText(jobNumber ?? item.job_number)} · ${label}` : label
}

interface Group<T> {
  of(key: string | null | undefined): T[]
}

function groupBy<T>(rows: readonly T[], keysOf: (row: T) => readonly (string | null | undefined)[]): Group<T> {
  const groups = new Map<string, T[]>()
  for (const row of rows) {
    for (const key of keysOf(row)) {
      const group = groups.get(key ?? '')
      if (group) group.push(row)
      else groups.set(key ?? '', [row])
    }
  }
  return { of: (key) => groups.get(key ?? '') ?? [] }
}

/** The rows by person and by job, so that a big week is gone through once and not once a person. */
function indexOf(rows: WeekRows) {
  const ofPerson = (row: { employee_id?: string | null }) => [row.employee_id]
  const ofJob = (row: { job_id?: string | null }) => [row.job_id]
  const activeJobs = rows.jobs.filter((job) => job.status !== 'Cancelled')
  const paidJobs = rows.jobs.filter(moneyJob)
  return {
    activeJobs,
    entries: groupBy(rows.entries, ofPerson),
    breaks: groupBy(rows.breaks, (row) => [row.time_entry_id]),
    sessions: groupBy(rows.sessions, ofPerson),
    legs: groupBy(rows.legs, ofPerson),
    payOfPerson: groupBy(rows.jobPay, ofPerson),
    jobs: groupBy(activeJobs, (job) => job.assigned_employee_ids),
    jobsDone: groupBy(paidJobs, (job) => job.assigned_employee_ids),
    jobsSold: groupBy(paidJobs, (job) => job.sold_by_ids),
    itemsOfJob: groupBy(rows.items, ofJob),
    payOfJob: groupBy(rows.jobPay, ofJob),
    tipsOfJob: groupBy(rows.tips, ofJob),
    sessionsOfJob: groupBy(rows.sessions, ofJob),
    legsOfJob: groupBy(rows.legs, ofJob),
  }
}

type Index = ReturnType<typeof indexOf>

const figure = (): Figure => ({ amount: null, notSet: false, na: true })

function add(to: Figure, value: number | null): void {
  to.na = false
  if (value === null) to.notSet = true
  else to.amount = roundDecimal((to.amount ?? 0) + value)
}

function cardOf(e: TeamMember, rows: WeekRows, index: Index, prefs: TeamPrefs, now: string): TimesheetCard {
  const { week } = rows
  const ep = empRow(rows.empPay, e.id)
  const normal = known(ep?.hourly_rate)
  const sessions = index.sessions.of(e.id).filter((session) => !awaitsApproval(session))
  const shifts = shiftsOf(e.id, week, index, now)
  const reported = rows.estimatesReported?.get(e.id)
  const isShown = (day: Day) => {
    if (prefs.track_hours) return reported?.length !== 0
    return Boolean(reported?.includes(notSetName({ type: 'estimate', employee_id: e.id, entry_day: day })))
  }
  const estimates = estimatesOf(e.id, week, index, now).filter(({ day }) => isShown(day))

  const pay = hourlyPay(shifts.paid, sessions, index.payOfPerson.of(e.id), normal, e.id)
  const hourly = figure()
  const isWorkOpen =
    openWork(week, { sessions: index.sessions.of(e.id), jobPay: index.payOfPerson.of(e.id) }).length > 0
  if (normal !== null || isWorkOpen || pay.parts.some(({ rate }) => rate !== null)) {
    add(hourly, pay.amount)
    // Time that waits for somebody's look is not paid yet.
    const { estimated, missing } = shifts.h
    if (pay.notSet || isWorkOpen || [estimated, missing, estimates].some(({ length }) => length)) hourly.notSet = true
  }
  const jobs = index.jobsDone.of(e.id)
  const earned = earnedOnJobs(e.id, rows, index, prefs)
  const drives = drivesOf(e.id, index)
  const miles = drivingWeek(drives.legs, drives.jobs, e.id, week)
  // Nobody can announce a drive afterwards: it is a reminder for as long as the week lasts.
  if (dayOf(now) > week.end) miles.missingOmw = []
  return {
    e,
    week,
    ep,
    h: shifts.h,
    entries: shifts.entries,
    perEntry: shifts.perEntry,
    shiftMin: shifts.shiftMin,
    lunchMin: shifts.lunchMin,
    driving: sharedDriving(drives.legs, drives.jobs, e.id, week).minutes,
    miles,
    jobMin: jobMinutes(sessions, shifts.paid, week, now),
    jobs: jobs.length,
    revenue: roundDecimal(jobs.reduce((sum, job) => sum + revenueOf(job), 0)),
    hourly,
    hourlyParts: pay.parts,
    normal,
    shiftRates: [...new Set(shifts.entries.flatMap((shift) => known(shift.hourly_rate) ?? []))],
    commOn: prefs.calculate_commissions,
    ...earned,
    total: totalOf([hourly, earned.commission, earned.sale, earned.tips]),
    estimates,
    notSetNames: [],
  }
}

/** The person's own drives, and those of others to jobs on which both were. */
function drivesOf(employeeId: string, index: Index) {
  const jobs = index.jobs.of(employeeId)
  const withOthers = jobs.flatMap((job) => index.legsOfJob.of(job.id)).filter((leg) => leg.employee_id !== employeeId)
  return { jobs, legs: [...index.legs.of(employeeId), ...withOthers] }
}

function totalOf(figures: readonly Figure[]): Figure {
  const total: Figure = { ...figure(), na: false }
  for (const { amount, notSet } of figures) {
    if (amount !== null) add(total, amount)
    if (notSet) total.notSet = true
  }
  if (!total.notSet) total.amount ??= 0
  return total
}

function shiftsOf(employeeId: string, week: BusinessWeek, index: Index, now: string) {
  const entries = index.entries.of(employeeId).filter((shift) => isWithin(dayOf(shift.clock_in), week.start, week.end))
  const h = hours(entries, week, now)
  const inDoubt = new Set([...h.missing, ...h.estimated])
  const counted = entries.filter(({ id }) => !inDoubt.has(id))
  const perEntry = Object.fromEntries(
    counted.map((shift) => [shift.id, shiftMinutes(shift, index.breaks.of(shift.id), now)]),
  )
  const minutes = Object.values(perEntry)
  const lunchMin = minutes.reduce((sum, { lunch }) => sum + lunch, 0)
  return {
    entries,
    h,
    perEntry,
    lunchMin,
    shiftMin: minutes.reduce((sum, { worked }) => sum + worked, lunchMin),
    paid: counted.flatMap((shift) => paidSpans(shift, index.breaks.of(shift.id), now)),
  }
}

/** Work counts whole where it began. What goes on for days counts in each of its weeks, while the person is on the clock. */
function jobMinutes(
  sessions: readonly WorkSession[],
  paid: readonly PaidSpan[],
  week: BusinessWeek,
  now: string,
): number {
  const onClock = merge(paid.map(({ start, end }): Interval => [Date.parse(start), Date.parse(end)]))
  const minutes = sessions.map(({ started_at, ended_at, estimated }) => {
    const time: Interval = [Date.parse(started_at ?? ''), Date.parse(ended_at || now)]
    const isForDays = estimated != null && span([time]) > LONG_SHIFT_HOURS * 3_600_000
    if (isForDays) return wholeMinutes(span(onClock) - span(subtract(onClock, [time])))
    return isWithin(dayOf(started_at), week.start, week.end) ? Math.max(0, wholeMinutes(span([time]))) : 0
  })
  return minutes.reduce((sum, length) => sum + length, 0)
}

function earnedOnJobs(employeeId: string, rows: WeekRows, index: Index, prefs: TeamPrefs) {
  const commission = figure()
  const sale = figure()
  const tips = figure()
  // Imported jobs are closed: what they lack will never be set.
  const addOf = (job: WeekJob, to: Figure, value: number | null) => {
    if (value !== null || !isImported(job)) add(to, value)
  }
  const commissionOf = (job: WeekJob) => {
    const team = job.assigned_employee_ids
    const sessions = index.sessionsOfJob.of(job.id).filter((session) => team.includes(session.employee_id ?? ''))
    const [items, jobPay] = [index.itemsOfJob.of(job.id), index.payOfJob.of(job.id)]
    return jobCommission(job, items, [...team, ...sessions], jobPay, rows.empPay, employeeId)
  }

  const jobsOut = index.jobsDone.of(employeeId).map((job): CountedJob => {
    const earned = prefs.calculate_commissions ? commissionOf(job) : null
    if (earned && (earned.amount !== null || earned.reason === 'not set')) addOf(job, commission, earned.amount)
    const shares = tipShares(job, index.tipsOfJob.of(job.id), job.assigned_employee_ids, index.payOfJob.of(job.id))
    const tip = shares[employeeId] ?? null
    addOf(job, tips, tip)
    const isTimeOpen = index.sessionsOfJob
      .of(job.id)
      .some((session) => session.employee_id === employeeId && awaitsApproval(session))
    return { job, commission: earned, tip, imported: isImported(job), isTimeOpen }
  })
  if (prefs.calculate_commissions) {
    for (const job of index.jobsSold.of(employeeId)) {
      addOf(job, sale, saleCommission(job, index.itemsOfJob.of(job.id), index.payOfJob.of(job.id), employeeId))
    }
  }
  return { commission, sale, tips, jobsOut }
}

const NIGHT_MS = 5 * 3_600_000

/** Today gets no estimate: the person may still clock in. */
function estimatesOf(employeeId: string, week: BusinessWeek, index: Index, now: string): DayEstimate[] {
  const today: Day = dayOf(now)
  const days = week.days.filter((day) => day < today)
  const shifts = index.entries.of(employeeId)
  // Work after midnight belongs to the shift that began the evening before, until 5 AM also what follows the clock-out.
  const nights = shifts
    .filter(({ clock_in, clock_out }) => clock_out && dayOf(clock_in) < dayOf(clock_out))
    .map(({ clock_in, clock_out }) => ({ start: clock_in ?? '', end: clock_out ?? '' }))
  const isAtNight = (at: string | null | undefined) => {
    const moment = Date.parse(at ?? '')
    const evening = () => dayOf(new Date(moment - NIGHT_MS).toISOString())
    return nights.some(
      ({ start, end }) => moment >= Date.parse(start) && (moment <= Date.parse(end) || evening() < dayOf(end)),
    )
  }
  const worked = index.sessions.of(employeeId).filter(({ source }) => source !== 'import')
  // Their times can be corrected, those of the job can't.
  const timed = new Set(worked.filter(({ estimated }) => estimated != null).map(({ job_id }) => job_id))
  const activity: Activity[] = [
    // The way back is noted by the clock-out, and is no work of a day without one.
    ...index.legs.of(employeeId).flatMap((leg) => (leg.kind === 'return' ? [] : leg.sent_at)),
    // Somebody who completes a forgotten job on their day off doesn't work that day.
    ...worked.flatMap((session) => [session.started_at, awaitsApproval(session) ? null : session.ended_at]),
    ...index.jobsDone
      .of(employeeId)
      .filter((job) => !isImported(job) && !timed.has(job.id))
      .map((job) => job.end_time),
  ]
    .filter((at) => !isAtNight(at))
    .map((at) => ({ employee_id: employeeId, at }))
  return estimateShifts(days, shifts, activity, employeeId).map((estimate) => ({
    ...estimate,
    employee_id: employeeId,
  }))
}
