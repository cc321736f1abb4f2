import { businessStore } from '../../shared/business/business-store.ts'
import { currentPrefs, isPrefKnown } from '../../shared/business/preferences.ts'
import { activeEmployees } from '../../shared/business/store.ts'
import { deviceToday, whenDayBegins } from '../../shared/business/today.ts'
import { deviceStore } from '../../shared/platform/device-store.ts'
import type { HideLists } from '../../shared/rules/calendar/calendar.ts'
import { readHideLists } from '../../shared/rules/calendar/calendar-filters.ts'
import { type CalendarPlace, monthStart } from '../../shared/rules/calendar/calendar-period.ts'
import type { CalendarView } from '../../shared/rules/settings/prefs-calendar.ts'

/** What the calendar shows. The place in time lasts as long as the page; filters and totals stay on the device. */

const CAL_KEYS = {
  filters: 'tovrena.cal.filters',
  totals: 'tovrena.cal.totals',
  assigned: 'tovrena.cal.assigned',
  /** What there was before filters; only read. */
  quotes: 'tovrena.cal.quotes',
} as const

export type Totals = 'overall' | 'lineitems'

interface CalendarState extends CalendarPlace {
  /** Null until the business's own default is known. */
  calendarView: CalendarView | null
  calTotals: Totals
  calHide: HideLists
  /** `all`, `unassigned`, or an employee's database id. */
  calAssigned: string
}

export const state: CalendarState = {
  calendarView: null,
  selectedDate: deviceToday(),
  calendarViewDate: monthStart(deviceToday()),
  calTotals: deviceStore.get(CAL_KEYS.totals) === 'lineitems' ? 'lineitems' : 'overall',
  calHide: readHideLists(deviceStore.get(CAL_KEYS.filters), deviceStore.get(CAL_KEYS.quotes)),
  calAssigned: businessStore.get(CAL_KEYS.assigned) || 'all',
}

// Who looked at today wants to see the new day in the morning, and to plan on it from any other view.
whenDayBegins((before) => {
  if (state.selectedDate.getTime() !== before.getTime()) return
  state.selectedDate = deviceToday()
  state.calendarViewDate = monthStart(deviceToday())
})

/** A view that the business no longer shows gives way to the first one that it does. */
export function currentView(): CalendarView {
  const { views, default_view } = currentPrefs.cal
  const wanted = state.calendarView ?? default_view
  const view = views.includes(wanted) ? wanted : views[0]!
  // From here on a changed default no longer moves the person.
  if (isPrefKnown('cal')) state.calendarView = view
  return view
}

export function chooseTotals(totals: Totals): void {
  state.calTotals = totals
  deviceStore.set(CAL_KEYS.totals, totals)
}

export function chooseHidden(hide: HideLists): void {
  state.calHide = hide
  deviceStore.setJson(CAL_KEYS.filters, hide)
}

export function chooseAssigned(choice: string): void {
  state.calAssigned = choice
  businessStore.set(CAL_KEYS.assigned, choice)
}

/** Somebody who left the team no longer filters. */
export function assignedChoice(): string {
  const { calAssigned } = state
  return calAssigned === 'unassigned' || activeEmployees().some(({ id }) => id === calAssigned) ? calAssigned : 'all'
}
