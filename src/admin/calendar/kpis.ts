import { html, type TemplateResult } from 'lit-html'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { onceAllIsThere } from '../../shared/business/rest.ts'
import { JOBS } from '../../shared/business/store.ts'
import { calendarKpis } from '../../shared/rules/calendar-kpis.ts'
import { calendarMoney } from './amounts.ts'

/** Today and this week over all jobs, whatever the calendar shows. */
export function kpis(today: Date): TemplateResult {
  const { todayRevenue, weekRevenue, jobsToday, quotes } = calendarKpis(JOBS, today, currentPrefs.cal.week_start)
  return html`<dl id="cal-kpis" class="cal-kpis">
    ${kpi('kpi-today-revenue', "Today's Revenue", calendarMoney(todayRevenue))}
    ${kpi('kpi-week-revenue', 'This Week', calendarMoney(weekRevenue))}
    ${kpi('kpi-jobs-today', 'Jobs Today', jobsToday)} ${kpi('kpi-pending', 'Quotes', onceAllIsThere(quotes))}
  </dl>`
}

function kpi(id: string, name: string, value: TemplateResult | number | string): TemplateResult {
  return html`<div class="cal-kpi"><dt>${name}</dt><dd id=${id}>${value}</dd></div>`
}
