/*
 * Shows four key figures above the calendar and tells other parts whether a total would merely
 * repeat one of them. Both functions read the same figures, taken from all loaded jobs rather than
 * from the filtered ones. Amounts pass through calendarMoney, which withholds them where revenue
 * may not be seen.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { onceAllIsThere } from '../../shared/business/part-missing.ts'
import { canDo, seesAllJobs } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { JOBS, oncePerChange } from '../../shared/business/store.ts'
import { deviceToday } from '../../shared/business/today.ts'
import { calendarKpis } from '../../shared/rules/calendar/calendar-kpis.ts'
import type { Period } from '../../shared/rules/calendar/calendar-period.ts'
import type { CalendarView } from '../../shared/rules/settings/prefs-calendar.ts'
import { calendarMoney } from './amounts.ts'

/**
 * The order matters: kpis takes the names apart by position, as revenue, week, count and quotes,
 * and both lists have to keep it.
 */
const NAMES = ["Today's Revenue", 'This Week', 'Jobs Today', 'Quotes'] as const
const OWN_NAMES = ['Your Revenue Today', 'Your Week', 'Your Jobs Today', 'Your Quotes'] as const

const figures = oncePerChange(() => calendarKpis(JOBS, deviceToday(), currentPrefs.cal.week_start))

/** Today and this week over all jobs, whatever the calendar shows. */
export function kpis(): TemplateResult | typeof nothing {
  // Without the right to view jobs the whole row is left out, not shown with zeros.
  if (!canDo('jobs', 'view')) return nothing
  const { todayRevenue, weekRevenue, jobsToday, quotes } = figures()
  const [revenue, week, count, pending] = seesAllJobs() ? NAMES : OWN_NAMES
  return html`<dl id="cal-kpis" class="cal-kpis">
    ${kpi('kpi-today-revenue', revenue, calendarMoney(todayRevenue))}
    ${kpi('kpi-week-revenue', week, calendarMoney(weekRevenue))}
    ${kpi('kpi-jobs-today', count, jobsToday)} ${kpi('kpi-pending', pending, onceAllIsThere(quotes))}
  </dl>`
}

/** Whether one of these figures says already what the period brings in. */
export function standsAbove(view: CalendarView, { start, end }: Period, total: number): boolean {
  // The period has to contain today and the totals have to be equal. If today brings 300, a day
  // view with a total of 300 repeats it, while one filtered down to 200 does not. Views other than
  // day and month are compared with the week; the month has no counterpart above.
  const { todayRevenue, weekRevenue } = figures()
  const now = deviceToday()
  return view !== 'month' && start <= now && now <= end && total === (view === 'day' ? todayRevenue : weekRevenue)
}

function kpi(id: string, name: string, value: TemplateResult | number | string): TemplateResult {
  return html`<div class="cal-kpi"><dt>${name}</dt><dd id=${id}>${value}</dd></div>`
}
