/*
 * Turns the weekly pay reports of one person into text for the screen. payWeeks decides which
 * weeks are listed and attaches the report where there is one; payLines and timeLines then turn
 * such a report's data into label, value and note. Amounts are formatted by the function that the
 * caller passes in, and missing values become a dash, a zero or no line at all. Nothing is kept
 * between calls.
 */
import { weekOf } from '../../shared/rules/pay/hours.ts'
import type { PaySheet } from '../../shared/rules/pay/pay-sheet.ts'
import { hoursOf, labelOf } from '../../shared/rules/time/clock.ts'
import { addDays, type Day, dateOfDay, shortDayLabel } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { formatShortDate } from '../format.ts'

/** What a person reads of their weekly pay sheets. A sheet may lack any of its fields. */

export interface PayReport {
  week_start: Day
  data: Partial<PaySheet>
  version: number
  reported_at: string
}

export interface PayWeek {
  start: Day
  range: string
  /** "This week", "Last week" */
  name: string
  /**
   * Missing when the week is listed only because it is this week or the last one.
   */
  report?: PayReport
}

/** The reported weeks, this week and last week, newest first. */
export function payWeeks(reports: readonly PayReport[], today: Day): PayWeek[] {
  const thisWeek = weekOf(today).start
  const lastWeek = addDays(thisWeek, -7)
  // Keyed by the first day of the week: of two reports for the same week, the later one in the
  // list wins.
  const byWeek = new Map(reports.map((report) => [report.week_start, report]))
  const names = new Map([
    [thisWeek, 'This week'],
    [lastWeek, 'Last week'],
  ])
  // The Set keeps a week that is both reported and named from appearing twice. Sorting as text
  // gives the order of time, because days are written like 2026-11-02.
  const starts = [...new Set([...byWeek.keys(), ...names.keys()])].sort().reverse()
  return starts.map((start) => {
    const report = byWeek.get(start)
    // A sheet without its own end is taken to cover seven days: a start of Oct 12 gives Oct 18.
    const end = report?.data.week_end ?? addDays(start, 6)
    return { start, range: `${dayText(start)} – ${dayText(end)}`, name: names.get(start) ?? '', report }
  })
}

function dayText(day: Day): string {
  // A day that can't be read as a date is shown as it came.
  const date = dateOfDay(day)
  return date ? formatShortDate(date) : day
}

export interface SheetLine {
  label: string
  value: string
  note?: string
}

type Money = (amount: number) => string

export const amountText = (amount: number | null | undefined, money: Money) => (amount == null ? '—' : money(amount))

export function payLines(sheet: Partial<PaySheet>, money: Money): SheetLine[] {
  const line = (label: string, amount: number | null | undefined, note?: string): SheetLine => ({
    label,
    value: amountText(amount, money),
    note,
  })
  // A part without a rate stays in the note as "not set", so that its hours aren't lost from
  // sight.
  const parts = (sheet.hourly?.parts ?? [])
    .filter(({ minutes }) => minutes > 0)
    .map(({ rate, minutes }) => `${hoursOf(minutes)} × ${rate == null ? 'not set' : money(rate)}`)
  return [
    line('Hourly pay', sheet.hourly?.amount, parts.join(' · ')),
    line('Commission', sheet.commission),
    line('Sale commission', sheet.sale_commission),
    line('Tips', sheet.tips),
  ]
}

export function timeLines(sheet: Partial<PaySheet>, money: Money): SheetLine[] {
  const { lunch_minutes: lunch, revenue } = sheet
  const lines: SheetLine[] = [
    {
      label: 'Shift',
      value: durationText(sheet.shift_minutes),
      note: lunch ? `incl. ${durationText(lunch)} lunch` : undefined,
    },
    { label: 'Driving', value: durationText(sheet.driving_minutes) },
    { label: 'Job time', value: durationText(sheet.job_minutes) },
    { label: 'Jobs done', value: String(sheet.jobs ?? 0) },
  ]
  // Without the field the person's role may not see revenue; an empty one is unknown.
  if (revenue === undefined) return lines
  return [...lines, { label: 'Revenue', value: amountText(revenue, money), note: 'Your jobs, without tips' }]
}

/** "8h 30m", "8h", "45m" */
function durationText(minutes: number | null | undefined): string {
  // Rounded before it is split; otherwise 59.6 would read "60m" instead of "1h".
  const whole = Math.max(0, Math.round(minutes ?? 0))
  const [hours, rest] = [Math.floor(whole / 60), whole % 60]
  // Minutes are left out only beside full hours: 510 gives "8h 30m", 480 gives "8h" and 0 gives
  // "0m".
  return [hours && `${hours}h`, (rest || !hours) && `${rest}m`].filter(Boolean).join(' ')
}

/** "Reported Mon, Dec 8, 9:05 AM" */
export function reportedText({ reported_at, version }: PayReport, tz: string): string {
  const { day, minutes } = TovrenaTZ.now(tz, Date.parse(reported_at))
  return `Reported ${shortDayLabel(day)}, ${labelOf(minutes)}${version > 1 ? ' · updated after a correction' : ''}`
}
