import { dayOf } from '../../../shared/rules/pay/hours.ts'
import { known, type Numeric } from '../../../shared/rules/pay/pay-rows.ts'
import { addDays, type Day, shortDayLabel } from '../../../shared/rules/time/days.ts'
import { clock, timeField, toIso } from './format.ts'

/** What the form of a shift means for its row. Times are the business's. */

export interface ShiftForm {
  date: Day
  /** "08:00" */
  in: string
  /** Empty while the shift is open. */
  out: string
  /** In cents; null when not set. */
  rate: number | null
  /** The instants that the form shows as whole minutes: a time that stays, or is put back, keeps its seconds. */
  start: string | null
  end: string | null
}

/** A time that was typed has left its instant behind. */
export const TOGETHER = [
  ['in', 'start'],
  ['out', 'end'],
] as const

interface StoredShift {
  clock_in?: string | null
  clock_out?: string | null
  hourly_rate?: Numeric
}

export function formOf({ clock_in = null, clock_out = null, hourly_rate }: StoredShift): ShiftForm {
  const rate = known(hourly_rate)
  return {
    date: dayOf(clock_in),
    in: timeField(clock_in),
    out: timeField(clock_out),
    rate: rate === null ? null : Math.round(rate * 100),
    start: clock_in,
    end: clock_out,
  }
}

export const newForm = (date: Day): ShiftForm => ({ date, in: '08:00', out: '', rate: null, start: null, end: null })

interface ShiftTimes {
  clock_in?: string | null
  clock_out?: string | null
}

/** Until when an open shift lasts is not known, but not beyond that night. */
const endOf = ({ clock_in, clock_out }: ShiftTimes) =>
  Date.parse(clock_out ?? toIso(addDays(dayOf(clock_in), 1), '05:00'))

const meet = (a: ShiftTimes, b: ShiftTimes) =>
  Date.parse(a.clock_in ?? '') < endOf(b) && Date.parse(b.clock_in ?? '') < endOf(a)

interface Beside {
  others: readonly ShiftTimes[]
  before?: ShiftTimes | undefined
  approves: boolean
  now: string
}

/** Why these can't be the times of a shift. The database refuses it, too: `app.refuse_second_shift`, `app.refuse_shift_ahead`. */
export function timesFault(times: ShiftTimes, { others, before, approves, now }: Beside): string {
  const { clock_in, clock_out } = times
  if (approves && !(Date.parse(clock_out ?? '') > Date.parse(clock_in ?? ''))) {
    return 'The clock-out has to be after the clock-in.'
  }
  // Whoever mends one of two that overlapped before may go on.
  const other = others.find((other) => meet(other, times) && !(before && meet(other, before)))
  if (other) {
    const day = shortDayLabel(dayOf(other.clock_in))
    const end = other.clock_out ? clock(other.clock_out) : 'now'
    return `This person has a shift at that time: ${day}, ${clock(other.clock_in)} – ${end}.`
  }
  const last = clock_out ?? clock_in
  // What was tapped just now lies ahead of a device whose clock is slow.
  const isAhead = last !== (before?.clock_out ?? before?.clock_in) && Date.parse(last ?? '') > Date.parse(now)
  return isAhead ? "A shift can't lie ahead. Leave the clock-out blank while the person still works." : ''
}

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

export function columnsOf(form: ShiftForm) {
  const isSameStart = form.start !== null && form.date === dayOf(form.start) && form.in === timeField(form.start)
  const clock_in = isSameStart ? form.start! : toIso(form.date, form.in)
  return {
    clock_in,
    clock_out: form.out ? clockOut(form, clock_in, isSameStart) : null,
    hourly_rate: form.rate === null ? null : form.rate / 100,
  }
}

/** A clock-out before the clock-in is on the next day. */
function clockOut({ date, in: start, out, end }: ShiftForm, clockIn: string, isSameStart: boolean): string {
  if (end && out === timeField(end)) {
    const length = Date.parse(end) - Date.parse(clockIn)
    if (isSameStart || (length >= 0 && length < DAY_MS)) return end
  }
  const typed = toIso(out < start ? addDays(date, 1) : date, out)
  if (Date.parse(typed) >= Date.parse(clockIn)) return typed
  // Within the minute of a clock-in that kept its seconds.
  if (out === start) return clockIn
  // The clocks were changed in between: the hour that they show twice is the later one.
  return new Date(Date.parse(typed) + HOUR_MS).toISOString()
}
