import './calendar.css'
import './calendar-views.css'
import { html, render, type TemplateResult } from 'lit-html'
import { minutesRule } from '../../shared/business/job-view.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { today } from '../../shared/business/today.ts'
import { calendarPeriod, monthStart } from '../../shared/rules/calendar-period.ts'
import { dayNumber } from '../../shared/rules/days.ts'
import { timeSlots } from '../../shared/rules/prefs-calendar.ts'
import { activeView, type View } from '../core/views.ts'
import { agendaView } from './agenda.ts'
import { dayView } from './day.ts'
import type { Drawing } from './drawing.ts'
import { filterSummary } from './filter-panel.ts'
import { kpis } from './kpis.ts'
import { mapView } from './map-place.ts'
import { monthView } from './month.ts'
import { isPanelOpen } from './panels.ts'
import { breakdown, periodBar } from './period-bar.ts'
import { whenRedrawn } from './redraw.ts'
import { currentView, state } from './state.ts'
import { toolbar } from './toolbar.ts'
import { calVisibleJobs, indexJobs } from './visible-jobs.ts'
import { scrollToSelectedDay, weekView } from './week.ts'
import { weekStrip } from './week-strip.ts'

const VIEWS = { agenda: agendaView, week: weekView, month: monthView, day: dayView, map: mapView }
const MINUTE = 60_000

let host: HTMLElement | null = null
/** The day that the week view last scrolled to; null after another view. */
let broughtIntoView: number | null = null
let lastToday = dayNumber(today())

export const calendarView: View = {
  draw(section) {
    host = section
    indexJobs()
    drawCalendar()
  },
}

whenRedrawn(drawCalendar)
setInterval(() => {
  if (activeView() === 'calendar' && !document.hidden) drawCalendar()
}, MINUTE)

function drawCalendar(): void {
  if (!host) return
  followToday()
  render(page(prepare()), host)
  const day = currentView() === 'week' ? dayNumber(state.selectedDate) : null
  if (day !== null && day !== broughtIntoView) requestAnimationFrame(scrollToSelectedDay)
  broughtIntoView = day
}

/** A console stays open over night; who looked at today wants to see the new day in the morning. */
function followToday(): void {
  const day = today()
  if (dayNumber(day) !== lastToday && dayNumber(state.selectedDate) === lastToday) state.selectedDate = day
  lastToday = dayNumber(day)
}

function prepare(): Drawing {
  const view = currentView()
  if (view !== 'month' && !isPanelOpen('month')) state.calendarViewDate = monthStart(state.selectedDate)
  const { week_start, hours } = currentPrefs.cal
  const period = calendarPeriod(view, state, week_start)
  const jobs = calVisibleJobs(period.start, period.end)
  return { view, period, jobs, today: today(), slots: timeSlots(hours), minutesOf: minutesRule() }
}

function page(drawing: Drawing): TemplateResult {
  const { view, today } = drawing
  return html`<div class="cal">
    ${kpis(today)} ${toolbar(view, today)} ${filterSummary()}
    <div class="cal-overview">${weekStrip(drawing)} ${periodBar(drawing)}</div>
    ${breakdown(drawing)}
    <div id="calview-${view}" class="cal-view">${VIEWS[view](drawing)}</div>
  </div>`
}
