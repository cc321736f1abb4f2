import { labelOf } from '../rules/time/clock.ts'
import * as Locale from '../rules/values/locale.ts'
import { formatDate, formatTime } from '../rules/values/locale.ts'

/**
 * Dates and times as the console's screens write them, in the business's formats. Which formats it can choose:
 * src/shared/rules/settings/prefs-locale.ts.
 */

/** A stored clock label. */
export const fmtTime = formatTime
/** "Oct 21" */
export const formatShortDate = (date: Date) => formatDate(date, 'short')
/** "Wednesday, Oct 21" */
export const formatAgendaDate = (date: Date) => formatDate(date, 'agenda')
/** "Wednesday, October 21, 2026" */
export const formatLongDate = (date: Date) => formatDate(date, 'long')

/** "Oct 21", or "Oct 21, 2025" in another year */
export const formatListDate = (date: Date) => Locale.formatListDate(date, new Date().getFullYear())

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
