import { addDays, type Day, isWithin, weekStartOf } from '../time/days.ts'
import * as TovrenaTZ from '../time/tz.ts'
import { round2 } from '../values/cents.ts'

export { addDays } from '../time/days.ts'
/** The business's zone at the moment of the call. */
export { current as TZ } from '../time/tz.ts'

/** The calendar of timesheets and pay: business days, Monday-to-Sunday weeks, and the hours of a week's shifts. */

/**
 * A longer shift still counts, but somebody should check it.
 * The database ends a shift left open for longer: `clock_toggle` in backend/schema/procedures/time.sql.
 */
export const LONG_SHIFT_HOURS = 16

export interface BusinessWeek {
  /** The Monday. */
  start: Day
  /** The Sunday. */
  end: Day
  days: Day[]
}

/** The business day of an instant; the empty text, which is in no week, when it cannot be read. */
export function dayOf(instant: string | null | undefined): Day {
  const at = Date.parse(instant ?? '')
  return Number.isNaN(at) ? '' : TovrenaTZ.businessDay(null, at)
}

export function weekOf(day: Day): BusinessWeek {
  const start = weekStartOf(day, 'mon')
  const days = Array.from({ length: 7 }, (_, index) => addDays(start, index))
  return { start, end: addDays(start, 6), days }
}

export interface ClockedShift {
  id: string
  clock_in?: string | null
  clock_out?: string | null
  /** Closed by the system after a forgotten clock-out. */
  auto_closed?: boolean | null
  estimated?: boolean | null
  approved_at?: string | null
}

export interface WeekHours {
  byDay: Record<Day, number>
  total: number
  /** Somebody is on the clock now. */
  open: boolean
  /** Ids of shifts without a trustworthy clock-out, of very long ones, and of estimates not yet approved. */
  missing: string[]
  long: string[]
  estimated: string[]
}

/** The list of shifts that count no hours until somebody corrects or approves them. */
function doubtAbout(shift: ClockedShift, startedLongAgo: boolean): 'missing' | 'estimated' | null {
  if (shift.auto_closed) return 'missing'
  if (shift.estimated && !shift.approved_at) return 'estimated'
  return !shift.clock_out && startedLongAgo ? 'missing' : null
}

/** Hours count to the day on which the shift started; lunches stay in. */
export function hours(shifts: readonly ClockedShift[], week: BusinessWeek, now: string): WeekHours {
  const byDay: Record<Day, number> = Object.fromEntries(week.days.map((day) => [day, 0]))
  const result: WeekHours = { byDay, total: 0, open: false, missing: [], long: [], estimated: [] }
  const yesterday = addDays(dayOf(now), -1)
  for (const shift of shifts) {
    const day = dayOf(shift.clock_in)
    if (!isWithin(day, week.start, week.end)) continue
    const doubt = doubtAbout(shift, day < yesterday)
    if (doubt) {
      result[doubt].push(shift.id)
      continue
    }
    if (!shift.clock_out) result.open = true
    const length = Date.parse(shift.clock_out || now) - Date.parse(shift.clock_in ?? '')
    const worked = Math.max(0, length / 3_600_000 || 0)
    if (worked > LONG_SHIFT_HOURS) result.long.push(shift.id)
    byDay[day] = round2((byDay[day] ?? 0) + worked)
    result.total += worked
  }
  result.total = round2(result.total)
  return result
}
