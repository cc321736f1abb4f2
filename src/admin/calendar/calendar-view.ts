/*
 * Draws the calendar page into the section it was given and keeps it up to date. A drawing begins
 * with prepare, which gathers state, preferences and visible jobs into one Drawing; page hands
 * that to the chosen view and the bars around it, so they agree on period and day. The same path
 * runs on entering, on a requested redraw, once a minute and when the page becomes visible again.
 * The host element and the day last scrolled to are remembered between drawings.
 */
import './calendar.css'
import './calendar-views.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { minutesRule } from '../../shared/business/job-view.ts'
import { isPartMissing, missingNotice } from '../../shared/business/part-missing.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { deviceToday } from '../../shared/business/today.ts'
import { calendarPeriod, monthStart, type Period } from '../../shared/rules/calendar/calendar-period.ts'
import { timeSlots } from '../../shared/rules/settings/prefs-calendar.ts'
import { dayNumber } from '../../shared/rules/time/days.ts'
import { keepFocus } from '../../shared/ui/layers/opener.ts'
import { firstDays } from '../core/loader.ts'
import { calendarParts } from '../core/slots/calendar-parts.ts'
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

/**
 * Keyed by the view's name, which page also puts into the id of the element around it.
 */
const VIEWS = { agenda: agendaView, week: weekView, month: monthView, day: dayView, map: mapView }
const MINUTE = 60_000

/**
 * Null until the calendar is first entered; a redraw asked for earlier does nothing.
 */
let host: HTMLElement | null = null
/** The day that the week view last scrolled to; null after another view. */
let broughtIntoView: number | null = null

export const calendarView: View = {
  follows: null,
  // The jobs are indexed before the first drawing, which looks them up by period. Later redraws do
  // not index again from here.
  draw(section) {
    host = section
    indexJobs()
    drawCalendar()
  },
}

// A day that was chosen in the month is gone with it. After a click nobody looks for the keys.
whenRedrawn(() => (document.activeElement?.matches(':focus-visible') ? keepFocus(drawCalendar) : drawCalendar()))
// The present hour moves on without any change to the data, so time alone has to cause a redraw.
setInterval(drawIfShown, MINUTE)
// A device that slept shows the present hour at once.
document.addEventListener('visibilitychange', drawIfShown)

/**
 * Spares the work while another view is open or the page is hidden.
 */
function drawIfShown(): void {
  if (activeView() === 'calendar' && !document.hidden) drawCalendar()
}

function drawCalendar(): void {
  if (!host) return
  render(page(prepare()), host)
  const day = currentView() === 'week' ? dayNumber(state.selectedDate) : null
  // Scrolling waits for the next frame, when the new columns are in the document. It happens when
  // the selected day changed or the week was just entered; otherwise the redraw of every minute
  // would pull people back from where they had scrolled.
  if (day !== null && day !== broughtIntoView) requestAnimationFrame(scrollToSelectedDay)
  broughtIntoView = day
}

function prepare(): Drawing {
  const view = currentView()
  // The month shown follows the selected day, except in the month view or while the month panel is
  // open: there a redraw would throw people back from the month they are looking at.
  if (view !== 'month' && !isPanelOpen('month')) state.calendarViewDate = monthStart(state.selectedDate)
  const { week_start, hours } = currentPrefs.cal
  const period = calendarPeriod(view, state, week_start)
  const jobs = calVisibleJobs(period.start, period.end)
  // Even while records are still missing, a period that lies entirely within the first loaded days
  // counts as complete.
  const isWhole = !isPartMissing() || isAmongFirst(period)
  return { view, period, jobs, isWhole, today: deviceToday(), slots: timeSlots(hours), minutesOf: minutesRule() }
}

function isAmongFirst({ start, end }: Period): boolean {
  const first = firstDays()
  return start >= first.start && end <= first.end
}

function page(drawing: Drawing): TemplateResult {
  const { view, today } = drawing
  return html`<div class="stack-3 cal">
    <h1 class="sr-only">Calendar</h1>
    ${calendarParts()?.banner()} ${kpis()} ${toolbar(view, today)} ${filterSummary()}
    <div class="cal-overview">${weekStrip(drawing)} ${periodBar(drawing)}</div>
    ${drawing.isWhole ? nothing : missingNotice('jobs on these days')}
    ${breakdown(drawing)}
    <div id="calview-${view}" class="cal-view">${VIEWS[view](drawing)}</div>
  </div>`
}
