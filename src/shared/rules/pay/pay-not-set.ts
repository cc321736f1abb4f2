/*
 * Works out which decisions are still missing for a week and returns them as one flat list: those
 * on jobs first, then shifts, then work sessions. Jobs are filtered to the week and each is judged
 * with its own lines, pay rows and tips, whereas shifts and sessions are checked against the week
 * by their days. A value is missing when known() gives null, so a rate or percent of 0 counts as
 * set. Nothing is stored or changed; the same rows give the same list.
 */
import { isWithin } from '../time/days.ts'
import { toCents } from '../values/cents.ts'
import { type BusinessWeek, dayOf } from './hours.ts'
import { counts, isImported, saleCommission, tipShares } from './pay-jobs.ts'
import {
  type EmployeePay,
  empRow,
  type JobLine,
  type JobPay,
  jobRows,
  jobTipTotal,
  known,
  payRow,
  type Rows,
  rowsOf,
  type Shift,
  type Tip,
  uniq,
  type WorkedJob,
  type WorkSession,
} from './pay-rows.ts'
import { awaitsApproval } from './unconfirmed.ts'

/** What somebody must decide before a week can be paid in full. */

export interface NotSetItem {
  /**
   * An item of type rate names only the person, since one missing rate may concern several shifts.
   */
  type: 'commission' | 'sale' | 'tip' | 'estimate' | 'clock_out' | 'work' | 'rate'
  job_id?: string
  /** Of work, whose job may be another week's. */
  job_number?: number | string | null
  employee_id: string
  /** The business day of a shift that is estimated, or lacks its clock-out. */
  entry_day?: string
  /**
   * Set where custom tips don't add up; a tip item without it means that the person's share itself
   * is missing.
   */
  reason?: string
}

export interface PayWeekRows {
  jobs?: Rows<WorkedJob>
  items?: Rows<JobLine>
  jobPay?: Rows<JobPay>
  employeePay?: Rows<EmployeePay>
  tips?: Rows<Tip>
  entries?: Rows<Shift>
  /** Ids of the shifts that count no hours because their clock-out is missing. */
  missing?: Rows<string>
  estimates?: Rows<{ day: string; employee_id: string }>
  sessions?: Rows<WorkSession>
}

export function payNotSet(week: BusinessWeek, rows: PayWeekRows): NotSetItem[] {
  // Groups the rows once instead of searching them again for each job. Rows that name no job are
  // handed to each job.
  const [items, jobPay, tips] = [jobRows(rows.items), jobRows(rows.jobPay), jobRows(rows.tips)]
  return [
    ...rowsOf(rows.jobs)
      .filter((job) => counts(job, week))
      .flatMap((job) => openOnJob(job, { items: items(job), jobPay: jobPay(job), tips: tips(job) })),
    ...openOnShifts(week, rows),
    ...openWork(week, rows),
  ]
}

/** Work that ended nobody knows when keeps pay open where the job has a rate of its own: until then the normal one counts. */
export function openWork(week: BusinessWeek, { sessions, jobPay }: PayWeekRows): NotSetItem[] {
  // Keyed by job and person, so several unconfirmed sessions of one person on one job ask for a
  // single decision.
  const open = new Map<string, NotSetItem>()
  for (const session of rowsOf(sessions)) {
    const { job_id, employee_id, started_at, ended_at, job_number } = session
    if (!awaitsApproval(session) || !job_id || !employee_id) continue
    // A session counts for each week it touches: one from 2026-11-22 to 2026-11-23 is open in
    // both. Without an end it stays open in its starting week and those after it.
    const isThisWeek = dayOf(started_at) <= week.end && (!ended_at || dayOf(ended_at) >= week.start)
    if (!isThisWeek || known(payRow(jobPay, job_id, employee_id)?.hourly_rate) === null) continue
    open.set(`${job_id} ${employee_id}`, { type: 'work', job_id, employee_id, job_number })
  }
  return [...open.values()]
}

function openOnJob(job: WorkedJob, { items, jobPay, tips }: PayWeekRows): NotSetItem[] {
  const team = uniq(job.assigned_employee_ids)
  // Takes the type first and the person later, so that the result can be passed straight to map.
  const item =
    (type: NotSetItem['type'], more: { reason?: string } = {}) =>
    (employee_id: string): NotSetItem => ({ type, job_id: job.id, employee_id, ...more })
  // Somebody without a pay row on the job is missing a percent too. This is used below only for
  // teams of two or more.
  const withoutPercent = team.filter((id) => known(payRow(jobPay, job.id, id)?.commission_pct) === null)
  const sellersWithoutPercent = uniq(job.sold_by_ids).filter((id) => saleCommission(job, items, jobPay, id) === null)
  const shares = tipShares(job, tips, null, jobPay)
  // Sorts a copy, because sort would reorder team itself.
  const people = [...team].sort()
  const withoutShare = people.filter((id) => shares[id] === null)
  const inCents = people.reduce((sum, id) => sum + toCents(shares[id]), 0)
  // Judged only once each share is known, so a person is never listed both for a missing share and
  // for a mismatch. Somebody alone on the job has nobody to split with.
  const mismatch =
    team.length > 1 &&
    job.tip_mode === 'custom' &&
    withoutShare.length === 0 &&
    inCents !== toCents(jobTipTotal(job, tips))
  return [
    ...(team.length > 1 ? withoutPercent.map(item('commission')) : []),
    ...sellersWithoutPercent.map(item('sale')),
    ...withoutShare.map(item('tip')),
    ...(mismatch ? people.map(item('tip', { reason: "custom tips don't match" })) : []),
  ]
}

/**
 * Goes through the shifts once, collecting doubtful days and who has a blank or a set rate. Only
 * then can it tell whose blank rate matters, because the proof of hourly pay may be on a later
 * shift, the person's own row or a job.
 */
function openOnShifts(
  week: BusinessWeek,
  { jobs, jobPay, employeePay, entries, missing, estimates }: PayWeekRows,
): NotSetItem[] {
  const inDoubt: NotSetItem[] = []
  const withoutEnd = new Set(rowsOf(missing))
  // Somebody may be in both sets: with one blank shift and one at 18, the second proves hourly pay
  // and the first still needs a rate.
  const withBlankRate = new Set<string>()
  const withRate = new Set<string>()
  for (const entry of rowsOf(entries)) {
    const day = dayOf(entry.clock_in)
    const employee_id = entry.employee_id
    if (!employee_id || entry.source === 'import' || !isWithin(day, week.start, week.end)) continue
    const isMissing = withoutEnd.has(entry.id ?? '')
    // A missing clock-out wins over an unapproved estimate, so a shift is reported once. It also
    // skips the rate check, which waits until the shift is settled.
    if (isMissing || awaitsApproval(entry)) {
      inDoubt.push({ type: isMissing ? 'clock_out' : 'estimate', entry_day: day, employee_id })
      continue
    }
    // A blank rate on the shift stays blank even if the person's current rate is 18; that rate
    // applies only when the shift lacks the column altogether.
    const rated = Object.hasOwn(entry, 'hourly_rate') ? entry : empRow(employeePay, employee_id)
    const people = known(rated?.hourly_rate) === null ? withBlankRate : withRate
    people.add(employee_id)
  }
  for (const { day, employee_id } of rowsOf(estimates)) {
    if (isWithin(day, week.start, week.end)) inDoubt.push({ type: 'estimate', entry_day: day, employee_id })
  }

  // Jobs needn't be completed here: a rate on a running job already shows that the person is paid
  // by the hour.
  const workedJobs = new Set(
    rowsOf(jobs)
      .filter((job) => job.status !== 'Cancelled' && !isImported(job))
      .filter((job) => isWithin(job.service_date, week.start, week.end))
      .map((job) => job.id),
  )
  const hasJobRate = (employeeId: string) =>
    rowsOf(jobPay).some(
      (row) => row.employee_id === employeeId && known(row.hourly_rate) !== null && workedJobs.has(row.job_id ?? ''),
    )
  // Somebody without any rate is not paid by the hour, so nothing is missing for them.
  const paidByTheHour = (id: string) =>
    withRate.has(id) || known(empRow(employeePay, id)?.hourly_rate) !== null || hasJobRate(id)
  const rates = [...withBlankRate].sort().filter(paidByTheHour)
  return [...inDoubt, ...rates.map((employee_id): NotSetItem => ({ type: 'rate', employee_id }))]
}
