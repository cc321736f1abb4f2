import { JOB_SOURCE } from '../jobs/job-source.ts'
import { isWithin } from '../time/days.ts'
import { num, roundDecimal, toCents } from '../values/cents.ts'
import { compareText } from '../values/text.ts'
import type { BusinessWeek } from './hours.ts'
import {
  type DriveLeg,
  type EmployeePay,
  empRow,
  groupByJob,
  type JobLine,
  type JobPay,
  jobTipTotal,
  known,
  ofJob,
  type PaidJob,
  payRow,
  presentRows,
  type Rows,
  rowsOf,
  type Tip,
  uniq,
  type WorkSession,
} from './pay-rows.ts'

/** What people earn from jobs (commission, sale commission, tips) and how long they drove to them. */

/** A job's money counts only once it is done; time worked counts whatever the job's status. */
export function moneyJob(job: { status?: string | null }): boolean {
  return job.status === 'Completed'
}

/** Jobs taken over from another system are closed: nothing about their pay is open. */
export const isImported = (job: PaidJob) => job.source === JOB_SOURCE.imported

export function counts(job: PaidJob, week: BusinessWeek): boolean {
  return moneyJob(job) && !isImported(job) && isWithin(job.service_date, week.start, week.end)
}

export interface DrivingLeg {
  job_id: string | null
  day: string
  kind: string
  minutes: number
  /** The minutes are those of a co-worker's drive. */
  shared: boolean
}

/** A person's drives, and those of the co-worker they rode with to jobs for which they announced no drive. */
export function sharedDriving(
  legs: Rows<DriveLeg>,
  jobs: Rows<PaidJob>,
  employeeId: string,
  week: BusinessWeek,
): { minutes: number; legs: DrivingLeg[] } {
  const driving: DrivingLeg[] = []
  const add = (leg: DriveLeg, shared: boolean) =>
    driving.push({
      job_id: leg.job_id ?? null,
      day: (leg.day ?? '').slice(0, 10),
      kind: leg.kind ?? '',
      minutes: num(leg.minutes),
      shared,
    })
  const inWeek = rowsOf(legs).filter((leg) => isWithin(leg.day, week.start, week.end))
  for (const leg of inWeek) if (leg.employee_id === employeeId) add(leg, false)

  const announcements = groupByJob(inWeek.filter((leg) => leg.kind === 'omw'))
  for (const job of rowsOf(jobs)) {
    const team = job.assigned_employee_ids ?? []
    const drives = announcements.get(job.id) ?? []
    if (job.status === 'Cancelled' || !team.includes(employeeId)) continue
    if (drives.some((leg) => leg.employee_id === employeeId)) continue
    const [first] = drives
      .filter((leg) => leg.employee_id != null && team.includes(leg.employee_id))
      .sort((a, b) => compareText(a.sent_at, b.sent_at))
    if (first) add(first, true)
  }
  return { minutes: driving.reduce((sum, leg) => sum + leg.minutes, 0), legs: driving }
}

interface BaseParts {
  base: number
  lines: { line: JobLine; part: number }[]
}

/** Services and add-ons after discounts; a price set by hand and the discounts are spread over the lines. */
function baseParts(job: PaidJob, items: Rows<JobLine>): BaseParts {
  const its = ofJob(items, job)
  if (its.length === 0) {
    return { base: Math.max(0, num(job.total) - num(job.tax_total) - num(job.fees_total)), lines: [] }
  }
  const amounts = its.map((line) => (known(line.qty) ?? 1) * num(line.unit_price))
  const sum = amounts.reduce((total, amount) => total + amount, 0)
  const base = Math.max(0, (known(job.price_override) ?? sum) - num(job.discount_total))
  const lines = its.map((line, index) => ({
    line,
    part: sum === 0 ? base / its.length : (base * (amounts[index] ?? 0)) / sum,
  }))
  return { base, lines }
}

export interface CommissionBase {
  base: number
  lines: { id: string | null; amount: number; commission_pct: number | null }[]
}

export function commissionBase(job: PaidJob, items: Rows<JobLine>): CommissionBase {
  const { base, lines } = baseParts(job, items)
  return {
    base: roundDecimal(base),
    lines: lines.map(({ line, part }) => ({
      id: line.id ?? null,
      amount: roundDecimal(part),
      commission_pct: known(line.commission_pct),
    })),
  }
}

export type CommissionReason =
  | 'not assigned'
  /** Set for this person on this job. */
  | 'job'
  | 'imported'
  /** Several people share the job, and this person's percent is still open. */
  | 'not set'
  | 'service'
  /** The person's percent when they began to work on the job. */
  | 'session'
  | 'employee'
  | 'mixed'
  | 'none'

export interface Commission {
  amount: number | null
  /** The percent, when it was one alone. */
  pct: number | null
  reason: CommissionReason
}

const unpaid = (reason: CommissionReason): Commission => ({ amount: null, pct: null, reason })
const shareOf = (base: number, pct: number) => roundDecimal((base * pct) / 100)

/** What one person earns for doing a job. The people are given by id or by their work sessions. */
export function jobCommission(
  job: PaidJob,
  items: Rows<JobLine>,
  sessionsOrAssigned: Rows<string | null | WorkSession>,
  jobPay: Rows<JobPay>,
  employeePay: Rows<EmployeePay>,
  employeeId: string,
): Commission {
  const given = presentRows(sessionsOrAssigned ?? job.assigned_employee_ids)
  const sessions = ofJob(
    given.filter((entry) => typeof entry !== 'string'),
    job,
  )
  const ids = given.filter((entry) => typeof entry === 'string')
  const people = uniq([...ids, ...sessions.map((session) => session.employee_id ?? null)])
  if (!people.includes(employeeId)) return unpaid('not assigned')

  const { base, lines } = baseParts(job, items)
  const set = known(payRow(jobPay, job.id, employeeId)?.commission_pct)
  if (set !== null) return { amount: shareOf(base, set), pct: set, reason: 'job' }

  const rated = sessions
    .filter((session) => session.employee_id === employeeId && known(session.commission_pct) !== null)
    .sort((a, b) => compareText(a.started_at, b.started_at))
  if (people.length > 1) {
    const imported = known(rated.find((session) => session.source === 'import')?.commission_pct)
    return imported === null
      ? unpaid('not set')
      : { amount: shareOf(base, imported), pct: imported, reason: 'imported' }
  }

  const usual: { pct: number | null; reason: CommissionReason } = rated[0]
    ? { pct: known(rated[0].commission_pct), reason: 'session' }
    : { pct: known(usualPay(job, employeePay, employeeId)?.commission_pct), reason: 'employee' }
  if (lines.length === 0) {
    return usual.pct === null ? unpaid('none') : { ...usual, amount: shareOf(base, usual.pct) }
  }
  return lineCommission(lines, usual)
}

/** What was earned is fixed when it is earned: today's percent counts only for jobs that are still to be done. */
const usualPay = ({ job_commissions }: PaidJob, employeePay: Rows<EmployeePay>, employeeId: string) =>
  job_commissions?.find(({ employee_id }) => employee_id === employeeId) ?? empRow(employeePay, employeeId)

/** Each line pays its own percent, or the person's usual one; only the sum is rounded. */
function lineCommission(
  lines: BaseParts['lines'],
  usual: { pct: number | null; reason: CommissionReason },
): Commission {
  let amount = 0
  const percents = new Set<number>()
  const reasons = new Set<CommissionReason>()
  for (const { line, part } of lines) {
    const own = known(line.commission_pct)
    const pct = own ?? usual.pct
    if (pct === null) continue
    amount += (part * pct) / 100
    percents.add(pct)
    reasons.add(own === null ? usual.reason : 'service')
  }
  const [pct = null] = percents
  const [reason = 'none'] = reasons
  if (pct === null) return unpaid('none')
  return {
    amount: roundDecimal(amount),
    pct: percents.size === 1 ? pct : null,
    reason: reasons.size === 1 ? reason : 'mixed',
  }
}

/** Each seller earns their own percent of the whole base; there is no usual percent and no split. */
export function saleCommission(
  job: PaidJob,
  items: Rows<JobLine>,
  jobPay: Rows<JobPay>,
  employeeId: string,
): number | null {
  if (!job.sold_by_ids?.includes(employeeId)) return null
  const pct = known(payRow(jobPay, job.id, employeeId)?.sale_commission_pct)
  return pct === null ? null : shareOf(baseParts(job, items).base, pct)
}

export type TipShares = Record<string, number | null>

/** Each person's part of a job's tips in dollars; null until somebody has chosen how to split them. */
export function tipShares(
  job: PaidJob,
  tips: Rows<Tip>,
  assigned: Rows<string | null>,
  jobPay: Rows<JobPay>,
): TipShares {
  const people = uniq(assigned ?? job.assigned_employee_ids)
  const total = jobTipTotal(job, tips)
  const share = (part: (employeeId: string) => number | null): TipShares =>
    Object.fromEntries(people.map((employeeId) => [employeeId, part(employeeId)]))
  if (people.length < 2) return share(() => total)
  if (total === 0) return share(() => 0)
  if (job.tip_mode === 'equal') {
    const cents = toCents(total)
    const each = Math.floor(cents / people.length)
    const extra = cents - each * people.length
    // Sorted, so that the odd cents go to the same people whoever asks.
    return Object.fromEntries(people.sort().map((id, index) => [id, (each + (index < extra ? 1 : 0)) / 100]))
  }
  if (job.tip_mode !== 'custom') return share(() => null)
  return share((employeeId) => {
    const amount = known(payRow(jobPay, job.id, employeeId)?.tip_amount)
    return amount === null ? null : roundDecimal(amount)
  })
}
