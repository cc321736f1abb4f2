import { num, roundDecimal } from '../values/cents.ts'

/**
 * The rows that pay is worked out from, named by the columns the rules read. A rate, percent or split that nobody has
 * set is blank (null) and stays blank: no rule turns it into 0.
 */

export type Numeric = number | string | null | undefined

/** Callers hand over nothing, one row or many. */
export type Rows<T> = T | readonly T[] | null | undefined

export function rowsOf<T>(rows: Rows<T>): readonly T[] {
  if (rows == null) return []
  return Array.isArray(rows) ? rows : [rows as T]
}

/** The same without the gaps that a list may have. */
export function presentRows<T>(rows: Rows<T | null | undefined>): T[] {
  return rowsOf(rows).filter((row): row is T => row != null)
}

/** A number, or null for what is blank or unreadable. */
export function known(value: Numeric): number | null {
  if (value == null || value === '') return null
  const number = Number(value)
  return Number.isFinite(number) ? number : null
}

export interface Shift {
  id?: string | null
  employee_id?: string | null
  clock_in?: string | null
  clock_out?: string | null
  /** Made from the day's activity; paid only once approved. */
  estimated?: boolean | null
  approved_at?: string | null
  source?: string | null
  /** The normal rate fixed at clock-in. When the row has the column its value decides, blank included. */
  hourly_rate?: Numeric
}

export interface Lunch {
  time_entry_id?: string | null
  start_at?: string | null
  end_at?: string | null
}

export interface WorkSession {
  job_id?: string | null
  employee_id?: string | null
  started_at?: string | null
  ended_at?: string | null
  /** The person's percent as it stood when the session started. */
  commission_pct?: Numeric
  source?: string | null
}

export interface DriveLeg {
  employee_id?: string | null
  job_id?: string | null
  /** `omw` for a drive announced with On my way, `return` for the way back to the main shop. */
  kind?: string | null
  day?: string | null
  sent_at?: string | null
  minutes?: Numeric
}

/** What was set for one person on one job. */
export interface JobPay {
  job_id?: string | null
  employee_id?: string | null
  hourly_rate?: Numeric
  commission_pct?: Numeric
  tip_amount?: Numeric
  sale_commission_pct?: Numeric
}

export interface EmployeePay {
  employee_id?: string | null
  hourly_rate?: Numeric
  commission_pct?: Numeric
}

export interface PaidJob {
  id: string
  status?: string | null
  service_date?: string | null
  assigned_employee_ids?: readonly (string | null)[] | null
  sold_by_ids?: readonly (string | null)[] | null
  tip_mode?: string | null
  price_override?: Numeric
  discount_total?: Numeric
  tax_total?: Numeric
  fees_total?: Numeric
  total?: Numeric
  source?: string | null
  /** What each person's usual percent was when the job was completed, blank included. */
  job_commissions?: readonly EmployeePay[] | null
}

export interface JobLine {
  id?: string | null
  job_id?: string | null
  kind?: string | null
  service_id?: string | null
  name?: string | null
  qty?: Numeric
  unit_price?: Numeric
  duration_minutes?: Numeric
  commission_pct?: Numeric
}

export interface Tip {
  job_id?: string | null
  amount?: Numeric
}

/** Rows read for one job or person alone may come without the column that names it. */
const isOf = (id: string | null | undefined, wanted: string | null | undefined) => id == null || id === wanted

export function payRow(
  jobPay: Rows<JobPay>,
  jobId: string | null | undefined,
  employeeId: string | null | undefined,
): JobPay | undefined {
  return rowsOf(jobPay).find((row) => row.job_id === jobId && row.employee_id === employeeId)
}

export function empRow(employeePay: Rows<EmployeePay>, employeeId: string | null | undefined): EmployeePay | undefined {
  return rowsOf(employeePay).find((row) => isOf(row.employee_id, employeeId))
}

export function ofJob<T extends { job_id?: string | null }>(rows: Rows<T>, job: PaidJob): T[] {
  return rowsOf(rows).filter((row) => isOf(row.job_id, job.id))
}

/** Rows by the job they name; rows without one are left out. */
export function groupByJob<T extends { job_id?: string | null }>(rows: readonly T[]): Map<string, T[]> {
  const groups = new Map<string, T[]>()
  for (const row of rows) {
    if (row.job_id == null) continue
    const group = groups.get(row.job_id)
    if (group) group.push(row)
    else groups.set(row.job_id, [row])
  }
  return groups
}

/** What `ofJob` finds, for many jobs: the rows are gone through once. */
export function jobRows<T extends { job_id?: string | null }>(rows: Rows<T>): (job: PaidJob) => T[] {
  const groups = groupByJob(rowsOf(rows))
  const ofAnyJob = rowsOf(rows).filter((row) => row.job_id == null)
  return (job) => [...(groups.get(job.id) ?? []), ...ofAnyJob]
}

export function jobTipTotal(job: PaidJob, tips: Rows<Tip>): number {
  return roundDecimal(ofJob(tips, job).reduce((sum, tip) => sum + num(tip.amount), 0))
}

export function uniq(ids: Rows<string | null>): string[] {
  return [...new Set(presentRows(ids))]
}

export function wholeMinutes(milliseconds: number): number {
  return Math.round(milliseconds / 60_000)
}
