import type { CalendarView } from '../settings/prefs-calendar.ts'
import { datePlusDays } from '../time/days.ts'
import { type WeekStart, weekdayOffset, weekStartDate } from '../time/week.ts'
import { formatDate } from '../values/locale.ts'

/** Which days a calendar view shows, and how the arrows move through them. All dates are local midnights. */

export interface Period {
  start: Date
  /** The last day, included. */
  end: Date
}

export interface CalendarPlace {
  selectedDate: Date
  /** The first day of the month that the month view and the mini month show. */
  calendarViewDate: Date
}

export function monthStart(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), 1)
}

const monthEnd = (date: Date) => new Date(date.getFullYear(), date.getMonth() + 1, 0)

export function weekPeriod(date: Date, weekStart: WeekStart): Period {
  const start = weekStartDate(date, weekStart)
  return { start, end: datePlusDays(start, 6) }
}

export function calendarPeriod(view: CalendarView, place: CalendarPlace, weekStart: WeekStart): Period {
  if (view === 'month') return { start: monthStart(place.calendarViewDate), end: monthEnd(place.calendarViewDate) }
  if (view === 'day') return { start: place.selectedDate, end: place.selectedDate }
  return weekPeriod(place.selectedDate, weekStart)
}

/** One period back or forward. The month view keeps the day of the month, or takes the last one of a shorter month. */
export function shiftPeriod(view: CalendarView, place: CalendarPlace, direction: -1 | 1): CalendarPlace {
  const { selectedDate, calendarViewDate } = place
  if (view !== 'month') {
    return { calendarViewDate, selectedDate: datePlusDays(selectedDate, view === 'day' ? direction : 7 * direction) }
  }
  const month = new Date(calendarViewDate.getFullYear(), calendarViewDate.getMonth() + direction, 1)
  const day = Math.min(selectedDate.getDate(), monthEnd(month).getDate())
  return { calendarViewDate: month, selectedDate: new Date(month.getFullYear(), month.getMonth(), day) }
}

export function periodLabel({ start, end }: Period): string {
  return start.getTime() === end.getTime()
    ? formatDate(start, 'long')
    : `${formatDate(start, 'short')} – ${formatDate(end, 'short')}`
}

export function daysOf({ start, end }: Period): Date[] {
  const days: Date[] = []
  for (let day = start; day <= end; day = datePlusDays(day, 1)) days.push(day)
  return days
}

/** A month as it is drawn: the empty cells before the first day, then its days. */
export function monthGrid(month: Date, weekStart: WeekStart): { blanks: number; days: Date[] } {
  const start = monthStart(month)
  return { blanks: weekdayOffset(start, weekStart), days: daysOf({ start, end: monthEnd(month) }) }
}
