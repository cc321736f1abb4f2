/*
 * Keeps what the team pages know of pay and clocked shifts, and reads it from the database. One
 * function asks for everyone's pay, the shifts and the employees together; two others read a
 * single person, as the queued writes also do. Answers land in shared collections or module
 * variables, and changed() is called afterwards. Callers can tell "not read yet" from "read and
 * empty".
 */
import { db } from '../../../shared/business/backend.ts'
import { Records, tick } from '../../../shared/business/collections.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { type EmployeeRecord, employeeFromRow } from '../../../shared/business/records/employee.ts'
import { changed, findEmployee, records } from '../../../shared/business/store.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import { askAgain } from '../../../shared/platform/ask-again.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { latest } from '../../../shared/platform/latest.ts'
import { readAll, rowsOf } from '../../../shared/platform/rows.ts'
import { loadEmployees } from '../../core/loader.ts'
import { readAgain } from '../../core/views.ts'
import { type Hours, hoursRule, periodsOf, type Shift } from './figures.ts'

/** What only the team's pages know of people: their usual pay with the office's notes, and their clocked hours. */

export type Pay = Pick<Row<'employee_pay'>, 'hourly_rate' | 'commission_pct' | 'notes'>

const PAY_COLUMNS = 'employee_id,hourly_rate,commission_pct,notes'
export const NOT_SET: Pay = { hourly_rate: null, commission_pct: null, notes: null }

export const pays = new Records<Pay & { id: string }>()
const payOfRow = ({ employee_id, ...pay }: Pay & { employee_id: string }) => ({ id: employee_id, ...pay })

/**
 * Turns true after the first complete read of pay and is never set back. From then on a person
 * without a row counts as "not set" rather than unknown.
 */
let isPayRead = false
let shifts: readonly Shift[] | null = null
let hasFailed = false

export const someFiguresMissing = () => hasFailed

/** Undefined as long as nobody knows it, which is not the same as "not set". */
export const payOf = (id: string): Pay | undefined => pays.get(id) ?? (isPayRead ? NOT_SET : undefined)

/** Null until the shifts were read. */
export function hoursNow(): ((id: string) => Hours) | null {
  return shifts && hoursRule(shifts, periodsOf(deviceToday(), currentPrefs.cal.week_start), Date.now())
}

const newest = latest()

/** Asks for the team and both anew. What was known stays where a read fails. */
export async function readTeamFigures(): Promise<void> {
  const isNewest = newest()
  const answers = await Promise.allSettled([readPay(), readShifts(), loadEmployees()])
  // A newer call has started meanwhile, so this one leaves shifts and the failure mark to it. Its
  // pay rows were already handed over in readPay(), together with the tick of their request.
  if (!isNewest()) return
  const [, read] = answers
  if (read.status === 'fulfilled') shifts = read.value
  const failed = answers.filter((answer) => answer.status === 'rejected')
  for (const { reason } of failed) {
    console.warn('[Team] people, pay or hours not read:', reason)
    askAgain(reason, readAgain)
  }
  hasFailed = failed.length > 0
  changed()
}

export async function readPerson(id: string): Promise<EmployeeRecord | undefined> {
  // Taken before the request goes out, so the rows are handed over with the time of asking, not of
  // arrival.
  const asked = tick()
  const rows = rowsOf(await db.from('employees').select('*').eq('id', id))
  records.employees.take(rows.map(employeeFromRow), asked)
  changed()
  return findEmployee(id)
}

export async function readPayOf(id: string): Promise<Pay & { id: string }> {
  const asked = tick()
  // No row means that no pay was ever stored. The default then goes into the collection, which
  // makes this person's pay known even before the full list was read.
  const [row = { employee_id: id, ...NOT_SET }] = rowsOf(
    await db.from('employee_pay').select(PAY_COLUMNS).eq('employee_id', id),
  )
  const pay = payOfRow(row)
  pays.take([pay], asked)
  changed()
  return pay
}

async function readPay(): Promise<void> {
  const asked = tick()
  const rows = await readAll((from, to) =>
    db.from('employee_pay').select(PAY_COLUMNS).order('employee_id').range(from, to),
  )
  pays.replace(rows.map(payOfRow), asked)
  isPayRead = true
}

function readShifts(): Promise<Shift[]> {
  const { week, month } = periodsOf(deviceToday(), currentPrefs.cal.week_start)
  // The week can begin before the month does. With the month starting on 1 May and the week on 28
  // April, shifts are read from 28 April; later in May the start of the month is the earlier one.
  const first = new Date(Math.min(week.getTime(), month.getTime()))
  // Read page by page, so the order must be the same for each page. Shifts with equal clock_in are
  // told apart by id; otherwise one could be skipped or come twice.
  return readAll((from, to) =>
    db
      .from('time_entries')
      .select('id,employee_id,clock_in,clock_out')
      .gte('clock_in', first.toISOString())
      .order('clock_in')
      .order('id')
      .range(from, to),
  )
}
