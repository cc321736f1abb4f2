/*
 * Clock entries and lunch rows become worked minutes and paid spans, and stray activity becomes
 * proposed shifts. One step clips the lunches to their shift, and both the minute count and the
 * paid spans build on it, so they agree on what was lunch. Proposals read the entries only to
 * strike out days that already have a clock-in. The current time is passed in, as the end of
 * whatever is still running.
 */
import { type Interval, merge, span, subtract } from '../time/intervals.ts'
import { dayOf } from './hours.ts'
import { known, type Lunch, type Rows, rowsOf, type Shift, wholeMinutes } from './pay-rows.ts'
import { awaitsApproval } from './unconfirmed.ts'

/** The time of a shift: minutes worked, lunches, the spans that are paid, and proposals for forgotten clock-ins. */

interface ShiftParts {
  shift: Interval | null
  lunch: Interval[]
  open: boolean
}

/**
 * A missing instant parses to NaN, for which no greater-than or less-than test holds.
 */
const at = (instant: string | null | undefined) => Date.parse(instant ?? '')

function shiftParts(entry: Shift, breaks: Rows<Lunch>, now: string): ShiftParts {
  const open = !entry.clock_out
  const start = at(entry.clock_in)
  const end = at(entry.clock_out || now)
  // Written as a negation so that an unreadable time, which is NaN, also ends here and not just an
  // end before the start.
  if (!(end > start)) return { shift: null, lunch: [], open }
  // A lunch that names no entry counts for this shift. One still running lasts until the shift's
  // end.
  const lunches = rowsOf(breaks)
    .filter((lunch) => lunch.time_entry_id == null || lunch.time_entry_id === entry.id)
    .map(
      (lunch): Interval => [Math.max(start, at(lunch.start_at)), lunch.end_at ? Math.min(end, at(lunch.end_at)) : end],
    )
  return { shift: [start, end], lunch: merge(lunches), open }
}

export interface ShiftMinutes {
  /** The shift less its lunches. */
  worked: number
  lunch: number
  open: boolean
}

export function shiftMinutes(entry: Shift, breaks: Rows<Lunch>, now: string): ShiftMinutes {
  const parts = shiftParts(entry, breaks, now)
  const lunch = wholeMinutes(span(parts.lunch))
  const whole = parts.shift ? wholeMinutes(span([parts.shift])) : 0
  // Both figures are whole minutes before the subtraction: 510 on shift less 30 of lunch is 480.
  return { worked: Math.max(0, whole - lunch), lunch, open: parts.open }
}

export interface PaidSpan {
  start: string
  end: string
  /** Absent when the shift carries no rate of its own, null when its rate is not set. */
  rate?: number | null
}

export function paidSpans(entry: Shift | null | undefined, breaks: Rows<Lunch>, now: string): PaidSpan[] {
  // shiftMinutes has no such check, so its callers must leave out unapproved shifts themselves.
  if (!entry || awaitsApproval(entry)) return []
  const { shift, lunch } = shiftParts(entry, breaks, now)
  if (!shift) return []
  const rate = Object.hasOwn(entry, 'hourly_rate') ? { rate: known(entry.hourly_rate) } : {}
  return subtract([shift], lunch).map(([start, end]) => ({
    start: new Date(start).toISOString(),
    end: new Date(end).toISOString(),
    ...rate,
  }))
}

export interface Activity {
  employee_id?: string | null
  at?: string | null
}

export interface ShiftEstimate {
  day: string
  start: string
  end: string
  minutes: number
}

/** For days on which a person did something but never clocked in: a shift from the first to the last activity. */
export function estimateShifts(
  days: Rows<string>,
  entries: Rows<Shift>,
  activity: Rows<Activity>,
  employeeId: string,
): ShiftEstimate[] {
  const wanted = new Set(rowsOf(days))
  for (const entry of rowsOf(entries)) {
    if (entry.employee_id === employeeId) wanted.delete(dayOf(entry.clock_in))
  }
  const found = new Map<string, { start: string; end: string }>()
  for (const { employee_id, at: instant } of rowsOf(activity)) {
    if (employee_id !== employeeId || !instant) continue
    const day = dayOf(instant)
    if (!wanted.has(day)) continue
    // Instants may carry different offsets, so they are compared as times, while the range keeps
    // their original text.
    const range = found.get(day)
    if (!range) found.set(day, { start: instant, end: instant })
    else if (at(instant) < at(range.start)) range.start = instant
    else if (at(instant) > at(range.end)) range.end = instant
  }
  return [...wanted].flatMap((day) => {
    const range = found.get(day)
    // A single activity gives a proposal of 0 minutes; 07:55 to 10:50 gives 175.
    return range ? [{ day, ...range, minutes: wholeMinutes(at(range.end) - at(range.start)) }] : []
  })
}
