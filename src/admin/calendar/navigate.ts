import { deviceToday } from '../../shared/business/today.ts'
import { monthStart, shiftPeriod } from '../../shared/rules/calendar/calendar-period.ts'
import type { CalendarView } from '../../shared/rules/settings/prefs-calendar.ts'
import { closePanel } from './panels.ts'
import { renderCalendarViews } from './redraw.ts'
import { currentView, state } from './state.ts'

/** The ways through the calendar. */

export function setCalendarView(view: CalendarView): void {
  const opened = view !== currentView()
  state.calendarView = view
  renderCalendarViews()
  if (!opened) return
  beginAtTop()
  showNow()
}

/** Whoever was far down in what stood there before begins with the first of what stands there now. */
const beginAtTop = () => document.querySelector('.cal-overview')?.scrollIntoView({ block: 'nearest' })

/** Late in the day the present moment lies below the screen. */
const showNow = () => document.querySelector('.cal-now')?.scrollIntoView({ block: 'nearest' })

export function selectDay(date: Date, view = currentView()): void {
  state.selectedDate = date
  setCalendarView(view)
  closePanel()
}

export function shiftCalendarPeriod(direction: -1 | 1): void {
  Object.assign(state, shiftPeriod(currentView(), state, direction))
  renderCalendarViews()
  if (currentView() === 'agenda') beginAtTop()
}

/** The mini month looks around on its own; in the month view both show the same month. */
export function shiftMonth(direction: -1 | 1): void {
  const moved = shiftPeriod('month', state, direction)
  if (currentView() === 'month') Object.assign(state, moved)
  else state.calendarViewDate = moved.calendarViewDate
  renderCalendarViews()
}

export function goToToday(): void {
  state.selectedDate = deviceToday()
  state.calendarViewDate = monthStart(state.selectedDate)
  renderCalendarViews()
  if (currentView() === 'agenda') beginAtTop()
  showNow()
}
