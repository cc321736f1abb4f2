import { num, roundDecimal } from '../values/cents.ts'
import { csvCell } from '../values/text.ts'
import type { HourlyPart } from './pay-hourly.ts'
import { known, type Numeric } from './pay-rows.ts'

/** What leaves the timesheets: the weekly pay sheet reported to a person, and the CSV. */

/** An amount on a timesheet card: what is known of it, whether something is missing, whether it applies at all. */
export interface PayPart {
  amount?: number | null
  notSet?: boolean
  na?: boolean
}

export interface ReportedCard {
  week?: { start?: string; end?: string } | null
  shiftMin?: number | null
  lunchMin?: number | null
  driving?: number | null
  jobMin?: number | null
  jobs?: number | null
  revenue?: number | null
  hourly?: PayPart | null
  hourlyParts?: readonly HourlyPart[] | null
  /** False when the business does not calculate commissions. */
  commOn?: boolean
  commission?: PayPart | null
  sale?: PayPart | null
  tips?: PayPart | null
  total?: PayPart | null
  notSetNames?: readonly string[] | null
}

export interface PaySheet {
  week_start: string | null
  week_end: string | null
  shift_minutes: number
  lunch_minutes: number
  driving_minutes: number
  job_minutes: number
  jobs: number
  /** Only for people whose role may see revenue. */
  revenue?: number | null
  hourly: { amount: number | null; parts: HourlyPart[] }
  commission: number | null
  sale_commission: number | null
  tips: number | null
  total: number | null
  not_set: string[]
}

const money = (value: Numeric) => {
  const amount = known(value)
  return amount === null ? null : roundDecimal(amount)
}
const amountOf = (part: PayPart | null | undefined) => (part && !part.na ? money(part.amount) : null)

/** The sheet of a card. The permission is that of the person it is for, not of whoever reports it. */
export function reportSnapshot(card: ReportedCard, canSeeRevenue: boolean): PaySheet {
  const commissions = card.commOn !== false
  return {
    week_start: card.week?.start ?? null,
    week_end: card.week?.end ?? null,
    shift_minutes: num(card.shiftMin),
    lunch_minutes: num(card.lunchMin),
    driving_minutes: num(card.driving),
    job_minutes: num(card.jobMin),
    jobs: num(card.jobs),
    ...(canSeeRevenue ? { revenue: money(card.revenue) } : {}),
    hourly: {
      amount: amountOf(card.hourly),
      parts: (card.hourlyParts ?? [])
        .filter((part) => part.minutes > 0)
        .map(({ rate, minutes }) => ({ rate: known(rate), minutes: num(minutes) })),
    },
    commission: commissions ? amountOf(card.commission) : null,
    sale_commission: commissions ? amountOf(card.sale) : null,
    tips: amountOf(card.tips),
    total: amountOf(card.total),
    not_set: (card.notSetNames ?? []).map(String),
  }
}

/** A stored sheet comes back with its keys in another order, so they are sorted before comparing. */
function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value ?? null)
  const entries = Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1))
  return `{${entries.map(([key, inner]) => `${JSON.stringify(key)}:${canonical(inner)}`).join(',')}}`
}

export function sameReport(a: unknown, b: unknown): boolean {
  return a != null && b != null && canonical(a) === canonical(b)
}

/**
 * Whether somebody's reported sheet still tells their card. That they may see revenue now, or no longer, changes no pay.
 * Nor does the name of a missing clock-out, which sheets of earlier versions lack: its hours didn't count there, either. They
 * say "Job #4" for #004.
 */
export function isAsReported(sheet: unknown, card: ReportedCard): boolean {
  const now = reportSnapshot(card, typeof sheet === 'object' && sheet !== null && 'revenue' in sheet)
  const not_set = now.not_set.filter((name) => !name.startsWith('Missing clock-out'))
  const short = (names: string[]) => names.map((name) => name.replace(/^Job #0+/, 'Job #'))
  const written = [now.not_set, not_set, short(now.not_set), short(not_set)]
  return written.some((not_set) => sameReport(sheet, { ...now, not_set }))
}

/** Whether the business calculated commissions when a sheet was reported; a sheet without any doesn't tell. */
export function hasCommissions(sheet: unknown): boolean {
  const { commission, sale_commission, not_set } = (sheet ?? {}) as Partial<PaySheet>
  return commission != null || sale_commission != null || /commission not set/i.test(String(not_set))
}

/**
 * The days without a clock-in that a sheet names; none where hours weren't tracked when it was reported. Null when it doesn't
 * tell: in a week that still went on, or with shifts, a day may have got its estimate since.
 */
export function estimatesOfSheet(sheet: unknown, wasWeekOver: boolean): string[] | null {
  const { shift_minutes, job_minutes, not_set } = (sheet ?? {}) as Partial<PaySheet>
  const names = (not_set ?? []).filter((name) => name.startsWith('Estimated shift'))
  return names.length || (wasWeekOver && !shift_minutes && job_minutes) ? names : null
}

export interface TimesheetRow {
  name: string
  shiftMinutes?: number | null
  lunchMinutes?: number | null
  drivingMinutes?: number | null
  jobMinutes?: number | null
  jobs?: number | null
  revenue?: number | null
  hourlyPay?: number | null
  commission?: number | null
  saleCommission?: number | null
  tips?: number | null
  total?: number | null
  notSet?: number | readonly unknown[] | null
}

const decimals = (value: Numeric) => known(value)?.toFixed(2) ?? ''
const inHours = (minutes: Numeric) => {
  const value = known(minutes)
  return value === null ? '' : decimals(value / 60)
}

const COLUMNS: readonly [heading: string, cell: (row: TimesheetRow) => string][] = [
  ['Employee', (row) => csvCell(row.name)],
  ['Shift hours', (row) => inHours(row.shiftMinutes)],
  ['Lunch', (row) => inHours(row.lunchMinutes)],
  ['Driving', (row) => inHours(row.drivingMinutes)],
  ['Job hours', (row) => inHours(row.jobMinutes)],
  ['Jobs', (row) => String(row.jobs ?? '')],
  ['Revenue', (row) => decimals(row.revenue)],
  ['Hourly pay', (row) => decimals(row.hourlyPay)],
  ['Commission', (row) => decimals(row.commission)],
  ['Sale commission', (row) => decimals(row.saleCommission)],
  ['Tips', (row) => decimals(row.tips)],
  ['Total', (row) => decimals(row.total)],
  ['Not set', ({ notSet }) => csvCell(typeof notSet === 'object' ? notSet?.length : notSet)],
]

export function csv(rows: readonly TimesheetRow[], opts: { revenue?: boolean } = {}): string {
  const columns = COLUMNS.filter(([heading]) => heading !== 'Revenue' || opts.revenue !== false)
  const lines = rows.map((row) => columns.map(([, cell]) => cell(row)).join(','))
  return [columns.map(([heading]) => heading).join(','), ...lines].join('\n')
}
