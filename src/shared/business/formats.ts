import { labelOf } from '../rules/clock.ts'
import { formatDate, formatTime, get } from '../rules/locale.ts'

/** Dates and times as the console's screens write them, in the business's formats. */

/** A stored clock label. */
export const fmtTime = formatTime
/** "Oct 21" */
export const formatShortDate = (date: Date) => formatDate(date, 'short')
/** "Wednesday, Oct 21" */
export const formatAgendaDate = (date: Date) => formatDate(date, 'agenda')
/** "Wednesday, October 21, 2026" */
export const formatLongDate = (date: Date) => formatDate(date, 'long')

/** The short date, with its year when that is not the present one. */
export function formatListDate(date: Date): string {
  const short = formatShortDate(date)
  const order = get().date_order
  // A year-first date holds its year already.
  if (order === 'ymd' || date.getFullYear() === new Date().getFullYear()) return short
  return `${short}${order === 'mdy' ? ',' : ''} ${date.getFullYear()}`
}

/** "Oct 21, 7:30 AM" for a stored instant. */
export function formatEventTime(instant: string | null | undefined): string {
  if (!instant) return ''
  const at = new Date(instant)
  return `${formatShortDate(at)}, ${formatClock(at)}`
}

/** The time of day of a date. */
export function formatClock(at: Date): string {
  return fmtTime(labelOf(at.getHours() * 60 + at.getMinutes()))
}
