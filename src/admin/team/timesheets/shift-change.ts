import { addDays, type Day } from '../../../shared/rules/days.ts'
import { known, type Numeric } from '../../../shared/rules/pay-rows.ts'
import { timeField, toIso } from './format.ts'

/** What the form of a shift means for its row. Times are the business's. */

export interface ShiftForm {
  date: Day
  /** "08:00" */
  in: string
  /** Empty while the shift is open. */
  out: string
  /** In cents; null when not set. */
  rate: number | null
}

export interface ShiftTimes {
  clock_in: string
  clock_out: string | null
}

interface StoredShift {
  clock_in?: string | null
  clock_out?: string | null
  hourly_rate?: Numeric
}

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
const sameInstant = (a: string | null | undefined, b: string | null | undefined) =>
  a && b ? Date.parse(a) === Date.parse(b) : !a && !b

/**
 * The form shows whole minutes and one date: what the person left as it was keeps its seconds, and its own day. A
 * clock-out before the clock-in is on the next day.
 */
export function timesOf(form: ShiftForm, opened: ShiftForm, stored: StoredShift = {}): ShiftTimes {
  const isSameStart = form.date === opened.date && form.in === timeField(stored.clock_in)
  const clock_in = (isSameStart && stored.clock_in) || toIso(form.date, form.in)
  if (!form.out) return { clock_in, clock_out: null }
  if (stored.clock_out && form.out === timeField(stored.clock_out)) {
    const length = Date.parse(stored.clock_out) - Date.parse(clock_in)
    if (isSameStart || (length >= 0 && length < DAY_MS)) return { clock_in, clock_out: stored.clock_out }
  }
  const typed = toIso(form.out < form.in ? addDays(form.date, 1) : form.date, form.out)
  if (Date.parse(typed) >= Date.parse(clock_in)) return { clock_in, clock_out: typed }
  // Within the minute of a clock-in that kept its seconds.
  if (form.out === form.in) return { clock_in, clock_out: clock_in }
  // The clocks were changed in between: the hour that they show twice, or skip, is the later one.
  return { clock_in, clock_out: new Date(Date.parse(typed) + HOUR_MS).toISOString() }
}

/**
 * The columns that a correction changes; empty when it changes nothing. Somebody may have clocked out since the form was
 * opened, and that has to stay.
 */
export function changesOf(
  form: ShiftForm,
  opened: ShiftForm,
  stored: StoredShift,
): Partial<ShiftTimes> & { hourly_rate?: number | null } {
  const times = timesOf(form, opened, stored)
  const rate = form.rate === null ? null : form.rate / 100
  return {
    ...(sameInstant(times.clock_in, stored.clock_in) ? {} : { clock_in: times.clock_in }),
    ...(sameInstant(times.clock_out, stored.clock_out) ? {} : { clock_out: times.clock_out }),
    ...(rate === known(stored.hourly_rate) ? {} : { hourly_rate: rate }),
  }
}
