import { labelOf, minutesOf } from '../time/clock.ts'
import { addDays, type Day, dateOfDay, daysBetween, isDay, WEEKDAYS, weekdayOf } from '../time/days.ts'
import * as TovrenaTZ from '../time/tz.ts'
import { instantOf } from '../time/zones.ts'
import { formatListDate } from '../values/locale.ts'

/** A job's schedule as it is edited: a day, a start and a length. The end follows from them. */

export { labelOf, minutesOf } from '../time/clock.ts'

export interface ScheduleState {
  /** `YYYY-MM-DD` or empty. */
  date: Day
  /** A clock label or empty. */
  time: string
  allDay: boolean
  /** Minutes. */
  duration: number
  /** The length was set by hand, so the job's lines no longer change it. */
  durationEdited?: boolean
  scheduleError?: string
  /** Planned drop-off at a shop; without a day the vehicle comes at the start. */
  dropoffDate?: Day | null
  dropoffTime?: string | null
  dropoffError?: string
  shop?: boolean
}

const DAY_MINUTES = 1440
const LONGEST = 7 * DAY_MINUTES

const startMinutes = (state: ScheduleState) => (state.allDay || !isDay(state.date) ? null : minutesOf(state.time))

export function endOf(state: ScheduleState): { date: Day; time: string } | null {
  const start = startMinutes(state)
  if (start === null) return null
  const end = start + Math.max(0, state.duration || 0)
  return { date: addDays(state.date, Math.floor(end / DAY_MINUTES)), time: labelOf(end) }
}

const NIGHT_MINUTES = 5 * 60

/**
 * The last day of work that takes several days. A night's work, until 5 AM, belongs to the day before.
 * Decided in the database, too: `app.is_planned_for` in backend/schema/procedures/job-alerts.sql.
 */
export function lastDayOf(state: ScheduleState): Day | null {
  const start = startMinutes(state)
  const days = start === null ? 0 : Math.ceil((start + state.duration - NIGHT_MINUTES) / DAY_MINUTES) - 1
  return days > 0 ? addDays(state.date, days) : null
}

/** A plan is the business's wall time, wherever the person is who saves it. */
function moment(day: Day, time: string): Date | null {
  const minutes = minutesOf(time)
  return minutes === null ? null : instantOf(day, minutes, TovrenaTZ.current())
}

export function startDate(state: ScheduleState): Date | null {
  return startMinutes(state) === null ? null : moment(state.date, state.time)
}

export function endDate(state: ScheduleState): Date | null {
  const end = endOf(state)
  return end && moment(end.date, end.time)
}

/**
 * What a newly chosen end changes in the state: the length, or the message that says why not. Null while there is no
 * start to count from.
 */
export function endChange(state: ScheduleState, end: { date: Day; time: string }): Partial<ScheduleState> | null {
  const start = minutesOf(state.time)
  const minutes = minutesOf(end.time)
  if (start === null || minutes === null || !isDay(state.date) || !isDay(end.date)) return null
  const duration = daysBetween(state.date, end.date) * DAY_MINUTES + minutes - start
  if (duration <= 0) return { scheduleError: 'The end has to be after the start.' }
  if (duration > LONGEST) return { scheduleError: 'A job can last up to 7 days.' }
  return { duration, durationEdited: true, scheduleError: undefined }
}

export function durationLabel(minutes: number | null | undefined): string {
  const whole = Math.max(0, Math.round(minutes || 0))
  const parts = [
    [Math.floor(whole / DAY_MINUTES), 'd'],
    [Math.floor((whole % DAY_MINUTES) / 60), 'h'],
    [whole % 60, 'm'],
  ] as const
  return parts
    .filter(([count]) => count > 0)
    .map(([count, unit]) => `${count}${unit}`)
    .join(' ')
}

export function dateLabel(day: unknown, now: Date = new Date()): string {
  if (!isDay(day)) return 'Pick a date'
  return `${WEEKDAYS[weekdayOf(day)]?.slice(0, 3)}, ${formatListDate(dateOfDay(day), now.getFullYear())}`
}

/** Quarter hours up to the end of the day. A stored time between them joins the list at its place. */
export function timeChoices(firstMinutes: number, current?: string | null): string[] {
  const minutes = new Set<number>()
  for (let at = firstMinutes; at < DAY_MINUTES; at += 15) minutes.add(at)
  const stored = minutesOf(current)
  if (stored !== null) minutes.add(stored)
  return [...minutes].sort((a, b) => a - b).map(labelOf)
}

/** Why the planned drop-off cannot be, or empty text. */
export function dropoffProblem(state: ScheduleState | null | undefined): string {
  if (!state) return ''
  const { date, dropoffDate, dropoffTime } = state
  if (dropoffTime && !dropoffDate) return 'Pick a date for the drop-off.'
  if (!date || !dropoffDate || dropoffDate < date) return ''
  const start = startMinutes(state)
  const dropoff = minutesOf(dropoffTime)
  const isLater = dropoffDate > date || (start !== null && dropoff !== null && dropoff > start)
  return isLater ? 'Drop-off is after the start.' : ''
}

/**
 * The schedule columns of a `jobs` row. A length is stored only when somebody chose it; without one it keeps following
 * the job's lines.
 */
export function scheduleColumns(state: ScheduleState, hadPlannedMinutes = false) {
  const start = startDate(state)
  const chosen = !state.allDay && state.duration > 0 && (state.durationEdited || hadPlannedMinutes)
  return {
    service_date: state.date || null,
    service_time: (!state.allDay && state.time) || null,
    start_time: start?.toISOString() ?? null,
    end_time: endDate(state)?.toISOString() ?? null,
    planned_minutes: chosen ? Math.round(state.duration) : null,
  }
}

export function dropoffColumns(state: ScheduleState) {
  const day = state.dropoffDate || null
  return { dropoff_date: day, dropoff_time: (day && state.dropoffTime) || null }
}
