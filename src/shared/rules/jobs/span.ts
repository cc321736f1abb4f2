import { minutesOf } from '../time/clock.ts'
import { type Day, daysBetween, isDay } from '../time/days.ts'
import { endOf } from './schedule.ts'

/** A time on a day, as it is picked: either part may still be empty. */
export interface Moment {
  date: Day
  /** A clock label. */
  time: string
}

export interface Span {
  start: Moment
  end: Moment
}

const DAY_MINUTES = 1440

/** Null while a part is missing. */
function spanMinutes({ start, end }: Span): number | null {
  const [from, to] = [minutesOf(start.time), minutesOf(end.time)]
  if (from === null || to === null || !isDay(start.date) || !isDay(end.date)) return null
  return daysBetween(start.date, end.date) * DAY_MINUTES + to - from
}

/** Moves the whole span to another start. An end that is not set yet begins on the same day. */
export function withStart(span: Span, start: Moment): Span {
  const minutes = spanMinutes(span)
  const moved = minutes !== null && minutes > 0 ? endOf({ ...start, allDay: false, duration: minutes }) : null
  return { start, end: moved ?? { ...span.end, date: span.end.date || start.date } }
}

export function spanProblem(span: Span): string {
  const minutes = spanMinutes(span)
  return minutes !== null && minutes <= 0 ? 'The end has to be after the start.' : ''
}
