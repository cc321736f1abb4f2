/*
 * Reads in one go the rows that one job's pay is worked out from, and describes each edit as a
 * PayChange: how to store it, and how to recognise it in rows read afterwards. storeOrFind runs
 * such a change and uses the second half only when no answer came back. The functions keep no
 * state, so queueing and updating what is on screen is left to the caller.
 */
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { holds } from '../../shared/business/stored.ts'
import type { NewRow, Row } from '../../shared/platform/database.ts'
import { changedRows, failureText, isUnanswered, NothingChanged, readAll, rowsOf } from '../../shared/platform/rows.ts'
import {
  type EmployeePay,
  type JobLine,
  type JobPay,
  known,
  type PaidJob,
  payRow,
  type Tip,
} from '../../shared/rules/pay/pay-rows.ts'
import type { ListChange } from '../../shared/rules/values/followers.ts'
import { compareText } from '../../shared/rules/values/text.ts'

/** What decides the pay of one job, read and written past the console's own collections. */

export type Session = Pick<Row<'job_work_sessions'>, 'id' | 'employee_id' | 'started_at' | 'ended_at'> & {
  job_id: string
  commission_pct: number | null
  source: string | null
}

/**
 * Each name is both a column of job_pay and the key under which payChange sends its value.
 */
export type PayColumn = 'hourly_rate' | 'commission_pct' | 'tip_amount' | 'sale_commission_pct'

interface StoredJob extends PaidJob {
  sold_by_ids: string[]
}

export interface JobPayRows {
  job: StoredJob
  lines: JobLine[]
  sessions: Session[]
  jobPay: JobPay[]
  tips: Tip[]
  /** What people usually get. */
  usual: EmployeePay[]
}

/**
 * Names followed by brackets are related tables, so one request brings the job together with its
 * lines, sessions, pay and payments.
 */
const COLUMNS =
  'id,status,source,sold_by_ids,tip_mode,price_override,discount_total,tax_total,fees_total,total,job_items(id,job_id,kind,service_id,name,qty,unit_price,job_item_commissions(commission_pct)),job_work_sessions(id,job_id,employee_id,started_at,ended_at,commission_pct,source),job_pay(job_id,employee_id,hourly_rate,commission_pct,tip_amount,sale_commission_pct),job_commissions(employee_id,commission_pct),payments(job_id,amount,payment_type)'

export async function readJobPay(jobId: string): Promise<JobPayRows> {
  // The usual pay is read in ranges, which needs a fixed order: without it a row could be skipped
  // or come twice between two ranges.
  const [answer, usual] = await Promise.all([
    db.from('jobs').select(COLUMNS).eq('id', jobId),
    readAll((from, to) =>
      db.from('employee_pay').select('employee_id,hourly_rate,commission_pct').order('employee_id').range(from, to),
    ),
  ])
  const [row] = rowsOf(answer)
  if (!row) throw new Error('The job is no longer here.')
  // The rest still holds job_commissions, which therefore travels on inside the job.
  const { job_items, job_work_sessions, job_pay, payments, ...job } = row
  // Only service lines keep a commission; on any other kind it is null even if a row is stored for
  // it. Sessions are put in order of their start, and of the payments only tips are kept.
  return {
    job,
    lines: job_items.map(({ job_item_commissions, ...line }) => ({
      ...line,
      commission_pct: line.kind === 'service' ? (job_item_commissions?.commission_pct ?? null) : null,
    })),
    sessions: job_work_sessions.sort((a, b) => compareText(a.started_at, b.started_at)),
    jobPay: job_pay,
    tips: payments.filter(({ payment_type }) => payment_type === 'Tip'),
    usual,
  }
}

/**
 * One edit, ready to be stored. Its check must look at values, because it runs on rows that were
 * read anew.
 */
export interface PayChange {
  store: () => Promise<unknown>
  /** For when the answer got lost. */
  isStored: (rows: JobPayRows) => boolean
}

/** What got no answer may be stored all the same. */
export async function storeOrFind(jobId: string, { store, isStored }: PayChange): Promise<void> {
  try {
    await store()
  } catch (error) {
    // A refusal is thrown on at once, without reading. After a lost answer the rows decide: if
    // they show the change, it counts as stored. If that read fails as well, the first error is
    // thrown, not the second.
    const rows = isUnanswered(error) && (await readJobPay(jobId).catch(() => null))
    if (!rows || !isStored(rows)) throw error
  }
}

/** The end that was corrected, or both: the other one may be a colleague's by now. */
export type Times = Partial<Pick<Session, 'started_at' | 'ended_at'>>

export const timesChange = ({ id }: Session, times: Times): PayChange => ({
  // Asking for the id back shows which rows were touched, so an update that matched none can be
  // told from one that worked.
  store: () => changedRows(db.from('job_work_sessions').update(times).eq('id', id).select('id')),
  isStored: ({ sessions }) => sessions.some((session) => session.id === id && holds(session, times)),
})

export const tipModeChange = (jobId: string, tip_mode: string): PayChange => ({
  store: () => changedRows(db.from('jobs').update({ tip_mode }).eq('id', jobId).select('id')),
  isStored: ({ job }) => job.tip_mode === tip_mode,
})

/**
 * Sends the difference instead of the whole list, so a seller whom a colleague added meanwhile
 * stays. From a, b to b, c it adds c and removes a, and the check looks at these two alone.
 */
export const sellersChange = (jobId: string, { added, removed }: ListChange): PayChange => ({
  store: async () => db.rpc('job_sold_by', { p_job: jobId, p_add: added, p_remove: removed }).throwOnError(),
  isStored: ({ job: { sold_by_ids } }) =>
    added.every((id) => sold_by_ids.includes(id)) && !removed.some((id) => sold_by_ids.includes(id)),
})

/** Sends the one value alone, so that the person's others on this job stay as they are. */
export function payChange(jobId: string, employeeId: string, column: PayColumn, value: number | null): PayChange {
  // The first value for a person on this job creates the row, later ones update it. A null clears
  // the value.
  const row: NewRow<'job_pay'> = { job_id: jobId, employee_id: employeeId, business_id: BUSINESS_ID, [column]: value }
  return {
    store: () =>
      changedRows(db.from('job_pay').upsert(row, { onConflict: 'job_id,employee_id' }).select('employee_id')),
    // Read the same way as the card reads it, so both agree on what a missing row or value means.
    isStored: ({ jobPay }) => known(payRow(jobPay, jobId, employeeId)?.[column]) === value,
  }
}

/**
 * A change that touched no row has its own text and ignores the given start.
 */
export const problemText = (error: unknown, what = 'Not saved') =>
  error instanceof NothingChanged ? 'Not saved — you may not have permission.' : failureText(`${what}:`, error)
