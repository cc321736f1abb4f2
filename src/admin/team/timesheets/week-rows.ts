/*
 * Reads all rows behind one week of timesheets and joins them into a single LoadedWeek. readWeek
 * starts its reads side by side; readShifts and readAlerts are the ones that take several steps.
 * The answers are then worked up in order: leaving days clean the jobs, jobs and alerts complete
 * the work sessions, and all of these decide which people are listed. Nothing is kept between
 * calls, and a read that rejects makes the whole week fail, so no half-filled week is handed on.
 */
import type { PostgrestError } from '@supabase/supabase-js'
import { db } from '../../../shared/business/backend.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { readAll, readIn, rowsOf } from '../../../shared/platform/rows.ts'
import { assignedIds, wasInTeam } from '../../../shared/rules/jobs/people.ts'
import { type BusinessWeek, dayOf } from '../../../shared/rules/pay/hours.ts'
import type { Drive } from '../../../shared/rules/pay/miles.ts'
import {
  type EmployeePay,
  type JobLine,
  type JobPay,
  type Lunch,
  type Numeric,
  type Tip,
  uniq,
  type WorkSession,
} from '../../../shared/rules/pay/pay-rows.ts'
import { estimatesOfSheet, hasCommissions } from '../../../shared/rules/pay/pay-sheet.ts'
import {
  memberName,
  type TeamMember,
  type WeekJob,
  type WeekRows,
  type WeekShift,
} from '../../../shared/rules/pay/timesheet-card.ts'
import { awaitsApproval } from '../../../shared/rules/pay/unconfirmed.ts'
import { addDays } from '../../../shared/rules/time/days.ts'

/** Everything that a week of timesheets is worked out from. */

export interface ShiftEdit {
  time_entry_id: string
  action: string
  /**
   * Stored rows as they were, which may be null; timeEdit looks only at their clock times.
   */
  before: unknown
  after: unknown
  by_email: string | null
}

export interface Alert {
  id: string
  job_id: string
  created_at: string
  /**
   * Null when the job itself can't be read. Such an alert is dropped from the result, but its
   * job_id still marks running sessions as estimated.
   */
  jobs: { job_number: number; start_time: string | null } | null
}

export type PayReport = Pick<Row<'pay_reports'>, 'employee_id' | 'week_start' | 'data' | 'version' | 'reported_at'>

export interface LoadedWeek extends WeekRows {
  /** Jobs left "In Progress", whatever their week; newest first. */
  alerts: readonly Alert[]
  /** By person. */
  reports: ReadonlyMap<string, PayReport>
  /** By shift: the newest correction of its times. */
  edited: ReadonlyMap<string, ShiftEdit>
}

/**
 * A job as the database answers. Its lists of people can be null or contain nulls, which readWeek
 * clears up before the job becomes part of LoadedWeek.
 */
type WeekJobRow = Omit<WeekJob, 'assigned_employee_ids' | 'sold_by_ids'> & {
  assigned_employee_ids: (string | null)[] | null
  assigned_to: string | null
  sold_by_ids: (string | null)[] | null
  job_items: (JobLine & { job_item_commissions: { commission_pct: Numeric } | null })[]
  job_pay: JobPay[]
  payments: (Tip & { payment_type: string | null })[]
  job_work_sessions: (WorkSession & { id: string })[]
}

/**
 * The one method that `all` needs of a query. It builds the query anew for each range, and ranges
 * fit together only when the order is unambiguous, which is why the queries end with an order by
 * id or, within one week's reports, by person.
 */
interface Question {
  range(from: number, to: number): PromiseLike<{ data: unknown; error: PostgrestError | null }>
}

/** Embedded rows make the client's own types too deep to follow, so each read names its row. */
const all = <T>(question: () => Question) =>
  readAll((from, to) => question().range(from, to) as PromiseLike<{ data: T[] | null; error: PostgrestError | null }>)

/**
 * Used for the week's jobs and for jobs reached through a session, whose pay rows end up in the
 * same list.
 */
const JOB_PAY = 'job_pay(job_id,employee_id,hourly_rate,commission_pct,tip_amount,sale_commission_pct)'
/**
 * Shared by both reads of sessions, as their rows are merged by id.
 */
const SESSION = 'id,job_id,employee_id,started_at,ended_at,commission_pct,source,estimated'
const JOB = [
  'id,job_number,service_date,status,total,assigned_employee_ids,assigned_to,sold_by_ids,tip_mode,price_override',
  'discount_total,tax_total,fees_total,source,location_type,end_time',
  'job_items(id,job_id,kind,service_id,name,qty,unit_price,duration_minutes,job_item_commissions(commission_pct))',
  JOB_PAY,
  'job_commissions(employee_id,commission_pct)',
  'payments(job_id,amount,payment_type)',
  'job_charges(kind,amount)',
  `job_work_sessions(${SESSION})`,
].join()

export async function readWeek(week: BusinessWeek): Promise<LoadedWeek> {
  // Wide enough for any zone; which rows belong to the week is decided by business day.
  const from = `${addDays(week.start, -1)}T00:00:00Z`
  // This end is exclusive. For a week from Monday the 8th to Sunday the 14th, shifts are read from
  // the 7th up to the start of the 16th, in UTC.
  const to = `${addDays(week.end, 2)}T00:00:00Z`
  // The names on the left follow the order of the reads, so a read that is added or moved needs
  // its name in the same place.
  const [employees, empPay, { entries, breaks, edits }, jobRows, legs, alerts, worked, reports] = await Promise.all([
    all<TeamMember & { left_at: string | null }>(() =>
      db.from('employees').select('id,first_name,last_name,email,role,is_active,left_at').order('id'),
    ),
    db.rpc('week_pay', { p_week_start: week.start }).then((answer): EmployeePay[] => rowsOf(answer)),
    readShifts(from, to),
    all<WeekJobRow>(() =>
      db
        .from('jobs')
        .select(JOB)
        .gte('service_date', week.start)
        .lte('service_date', week.end)
        .order('service_date')
        .order('job_number')
        .order('id'),
    ),
    all<Drive>(() =>
      db
        .from('drive_legs')
        .select('employee_id,job_id,kind,day,sent_at,miles,minutes')
        // The drive to Monday's first job may have been announced on Sunday.
        .gte('day', addDays(week.start, -1))
        .lte('day', week.end)
        .order('sent_at')
        .order('id'),
    ),
    readAlerts(),
    all<WorkSession & { id: string; jobs: Pick<WeekJobRow, 'job_number' | 'job_pay'> | null }>(() =>
      db
        .from('job_work_sessions')
        .select(`${SESSION},jobs(job_number,${JOB_PAY})`)
        .lt('started_at', to)
        // Work that goes on for days reaches into the week, except what was paid before anybody asked for that.
        .or(`started_at.gte.${from},and(estimated.not.is.null,or(ended_at.is.null,ended_at.gte.${from}))`)
        .order('started_at')
        .order('id'),
    ),
    all<PayReport>(() =>
      db
        .from('pay_reports')
        .select('employee_id,week_start,data,version,reported_at')
        .eq('week_start', week.start)
        .order('employee_id'),
    ),
  ])

  // Somebody without a leaving day gets null, and so does an id that isn't among the employees
  // when it is looked up below.
  const leftOn = new Map(employees.map(({ id, left_at }) => [id, dayOf(left_at) || null]))
  // People who were assigned stay only if wasInTeam accepts them for the job's status and day.
  // Sellers are not checked against their leaving day.
  const jobs = jobRows.map((job) => ({
    ...job,
    assigned_employee_ids: uniq(assignedIds(job)).filter((id) =>
      wasInTeam(leftOn.get(id) ?? null, { status: job.status, day: job.service_date ?? null }),
    ),
    sold_by_ids: uniq(job.sold_by_ids),
  }))
  // What should have ended by now, and runs on, is worth what a guessed end is.
  const leftBehind = new Set(alerts.map(({ job_id }) => job_id))
  // A session can come both from its start time and from its job. The job's copy stands later in
  // the list and wins, so job_number remains only on sessions that came by time alone. An alert on
  // the job turns a session without an end into an estimated one; sessions that have ended keep
  // their own mark.
  const sessions = byId([
    ...worked.map(({ jobs, ...session }) => ({ ...session, job_number: jobs?.job_number })),
    ...jobs.flatMap((job) => job.job_work_sessions),
  ]).map((session) =>
    !session.ended_at && leftBehind.has(session.job_id ?? '') ? { ...session, estimated: true } : session,
  )
  const ofThisWeek = new Set(jobs.map(({ id }) => id))
  // Keyed by job, so that several sessions on one job bring its pay rows only once. Below, jobs of
  // this week are skipped, since their pay rows are already in the list.
  const elsewhere = new Map(worked.flatMap(({ job_id, jobs }) => (jobs && job_id ? [[job_id, jobs.job_pay]] : [])))
  // What was embedded in the jobs is spread into flat lists here. An item without a commission of
  // its own gets null, and of the payments only those of type Tip are kept as tips.
  return {
    week,
    emps: peopleOf(employees, { entries, sessions, jobs }),
    empPay,
    entries,
    breaks,
    jobs,
    items: jobs.flatMap((job) =>
      job.job_items.map(({ job_item_commissions: own, ...line }) => ({
        ...line,
        commission_pct: own?.commission_pct ?? null,
      })),
    ),
    jobPay: [
      ...jobs.flatMap((job) => job.job_pay),
      ...[...elsewhere].flatMap(([id, pay]) => (ofThisWeek.has(id) ? [] : pay)),
    ],
    tips: jobs.flatMap((job) => job.payments).filter(({ payment_type }) => payment_type === 'Tip'),
    sessions,
    legs,
    withCommissions: new Set(reports.flatMap(({ employee_id, data }) => (hasCommissions(data) ? employee_id : []))),
    estimatesReported: new Map(
      reports.flatMap(({ employee_id, data, reported_at }) => {
        // The second argument is true when the sheet was reported after the week's last day: for a
        // week that ends on Sunday, a report on Monday counts as after, one on that Sunday
        // doesn't. People whose sheet yields no estimates are left out of the map.
        const estimates = estimatesOfSheet(data, dayOf(reported_at) > week.end)
        return estimates ? [[employee_id, estimates]] : []
      }),
    ),
    // Who sees only their own jobs could neither open nor correct the others.
    alerts: alerts.filter(({ jobs }) => jobs),
    reports: new Map(reports.map((report) => [report.employee_id, report])),
    edited: correctionsOf(entries, edits),
  }
}

async function readAlerts(): Promise<Alert[]> {
  // Awaited before the read, so that alerts raised by this call are already in the answer. If it
  // fails, the week can't be loaded.
  await db.rpc('job_alerts_raise').throwOnError()
  return all(() =>
    db
      .from('job_alerts')
      .select('id,job_id,created_at,jobs(job_number,start_time)')
      .is('resolved_at', null)
      .order('created_at', { ascending: false })
      .order('id'),
  )
}

/** Rates and corrections are asked for with the ids of the shifts, and meanwhile the long answers still come in. */
async function readShifts(from: string, to: string) {
  const shifts = await all<WeekShift & { time_breaks: Lunch[] }>(() =>
    db
      .from('time_entries')
      .select(
        'id,employee_id,clock_in,clock_out,auto_closed,estimated,approved_at,source,ended_with,time_breaks(time_entry_id,start_at,end_at)',
      )
      .gte('clock_in', from)
      .lt('clock_in', to)
      .order('clock_in')
      .order('id'),
  )
  const ids = shifts.map(({ id }) => id)
  // Both depend on the ids just read but not on each other. correctionsOf relies on the descending
  // order of the edits.
  const [edits, rates] = await Promise.all([
    readIn<ShiftEdit>(ids, (group) =>
      db
        .from('time_entry_edits')
        .select('time_entry_id,action,before,after,by_email')
        .eq('kind', 'shift')
        .in('time_entry_id', group)
        .order('created_at', { ascending: false }),
    ),
    readIn<{ id: string | null; hourly_rate: Numeric }>(ids, (group) => db.rpc('time_entry_rates', { p_ids: group })),
  ])

  const rateOf = new Map(rates.map(({ id, hourly_rate }) => [id, hourly_rate]))
  // Every shift has the column, also without a rate: a shift that lacks it would be paid at today's rate.
  const entries = shifts.map(({ time_breaks, ...shift }) => ({ ...shift, hourly_rate: rateOf.get(shift.id) ?? null }))
  // The breaks leave their shifts and form a list of their own, still tied to them by
  // time_entry_id.
  return { entries, breaks: shifts.flatMap((shift) => shift.time_breaks), edits }
}

/**
 * Of rows with the same id the last one wins, but it takes the place of the first.
 */
const byId = <T extends { id: string }>(rows: readonly T[]) => [...new Map(rows.map((row) => [row.id, row])).values()]

/** Somebody who left in the middle of a week still has that week's hours and pay. */
function peopleOf(
  employees: readonly TeamMember[],
  { entries, sessions, jobs }: Pick<WeekRows, 'entries' | 'sessions' | 'jobs'>,
): TeamMember[] {
  const active = jobs.filter(({ status }) => status !== 'Cancelled')
  // Clocked shifts count even while they await approval, work sessions only when they don't. A
  // cancelled job keeps nobody in the list.
  const busy = new Set([
    ...[...entries, ...sessions.filter((session) => !awaitsApproval(session))].map(({ employee_id }) => employee_id),
    ...active.flatMap((job) => [...job.assigned_employee_ids, ...job.sold_by_ids]),
  ])
  // Only an explicit false counts as inactive; null doesn't. The filter makes a new array, so
  // sorting leaves the employees that were passed in as they are.
  return employees
    .filter(({ id, is_active }) => is_active !== false || busy.has(id))
    .sort((a, b) => memberName(a).localeCompare(memberName(b)))
}

/** The edits come newest first. */
function correctionsOf(entries: readonly WeekShift[], edits: readonly ShiftEdit[]): Map<string, ShiftEdit> {
  const shifts = new Map(entries.map((shift) => [shift.id, shift]))
  const corrections = new Map<string, ShiftEdit>()
  // The first edit that passes is kept for each shift. If an approval is newest, a changed
  // clock-out comes before it and the insert is oldest, the approval is passed over and the
  // changed clock-out is the one recorded.
  for (const edit of edits) {
    const shift = shifts.get(edit.time_entry_id)
    if (shift && !corrections.has(shift.id) && timeEdit(edit, shift)) corrections.set(shift.id, edit)
  }
  return corrections
}

type Times = { clock_in?: string; clock_out?: string } | null

/** Whether an edit changed when the shift was; approvals and new rates don't. */
function timeEdit(edit: Pick<ShiftEdit, 'action' | 'before' | 'after'>, shift: Pick<WeekShift, 'source'>) {
  // Deletions are never shown as corrections. An insert is one unless the shift came from an
  // estimate.
  if (edit.action === 'delete') return false
  if (edit.action === 'insert') return shift.source !== 'estimate'
  const [before, after] = [edit.before as Times, edit.after as Times]
  // With neither row there is nothing to compare, and the edit counts as a change of times.
  if (!before && !after) return true
  // Compares instants, not text, so 08:00Z and 10:00+02:00 are equal. A time that was added or
  // removed differs, as when an open shift gets its clock-out; two missing times don't.
  const differs = (a?: string, b?: string) => (a && b ? Date.parse(a) !== Date.parse(b) : Boolean(a) !== Boolean(b))
  return differs(before?.clock_in, after?.clock_in) || differs(before?.clock_out, after?.clock_out)
}
