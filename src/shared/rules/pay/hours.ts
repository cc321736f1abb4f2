import { addDays, type Day, isWithin, weekStartOf } from '../time/days.ts'
import { dayOf } from '../time/tz.ts'
import { round2 } from '../values/cents.ts'
import { type ClockedTime, doubtAbout, LONG_SHIFT_HOURS } from './unconfirmed.ts'

export { addDays } from '../time/days.ts'
/** The business's zone at the moment of the call. */
export { current as TZ, dayOf } from '../time/tz.ts'
export { LONG_SHIFT_HOURS } from './unconfirmed.ts'

/** The calendar of timesheets and pay: business days, Monday-to-Sunday weeks, and the hours of a week's shifts. */

export interface BusinessWeek {
  /** The Monday. */
  start: Day
  /** The Sunday. */
  end: Day
  days: Day[]
}

export function weekOf(day: Day): BusinessWeek {
  const start = weekStartOf(day, 'mon')
  const days = Array.from({ length: 7 }, (_, index) => addDays(start, index))
  return { start, end: addDays(start, 6), days }
}

export interface ClockedShift extends ClockedTime {
  id: string
}

export interface WeekHours {
  byDay: Record<Day, number>
  total: number
  /** Somebody is on the clock now. */
  open: boolean
  /** Ids of shifts without a trustworthy clock-out, of very long ones and of estimates, until somebody approves them. */
  missing: string[]
  long: string[]
  estimated: string[]
}

/** Hours count to the day on which the shift started; lunches stay in. */
export function hours(shifts: readonly ClockedShift[], week: BusinessWeek, now: string): WeekHours {
  const byDay: Record<Day, number> = Object.fromEntries(week.days.map((day) => [day, 0]))
  const result: WeekHours = { byDay, total: 0, open: false, missing: [], long: [], estimated: [] }
  for (const shift of shifts) {
    const day = dayOf(shift.clock_in)
    if (!isWithin(day, week.start, week.end)) continue
    const doubt = doubtAbout(shift, now)
    if (doubt) {
      result[doubt].push(shift.id)
      continue
    }
    if (!shift.clock_out) result.open = true
    const length = Date.parse(shift.clock_out || now) - Date.parse(shift.clock_in ?? '')
    const worked = Math.max(0, length / 3_600_000 || 0)
    if (worked > LONG_SHIFT_HOURS && !shift.approved_at) result.long.push(shift.id)
    byDay[day] = round2((byDay[day] ?? 0) + worked)
    result.total += worked
  }
  result.total = round2(result.total)
  return result
}
