/*
 * Draws the week around the selected day as a row of buttons, with a mark on the days that have
 * visible jobs. The selected day comes from the shared state, while today and the kind of view
 * come from the drawing. A press selects the day and then scrolls to its place in the agenda, if
 * the page has one.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatLongDate } from '../../shared/business/formats.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { busyDays } from '../../shared/rules/calendar/calendar-layout.ts'
import { daysOf, weekPeriod } from '../../shared/rules/calendar/calendar-period.ts'
import { dayNumber, dayOfDate, WEEKDAYS } from '../../shared/rules/time/days.ts'
import { oneStop } from '../../shared/ui/lists/stepped.ts'
import { dayClass, sameDay } from './day-marks.ts'
import type { Drawing } from './drawing.ts'
import { selectDay } from './navigate.ts'
import { state } from './state.ts'
import { calVisibleJobs } from './visible-jobs.ts'

/** The selected day's week in one line. */
export function weekStrip({ view, today }: Drawing): TemplateResult | typeof nothing {
  if (view === 'month' || view === 'map') return nothing
  // The week follows the selected day and the preferred first weekday, and its two ends also limit
  // the jobs that are looked up for the marks.
  const week = weekPeriod(state.selectedDate, currentPrefs.cal.week_start)
  const busy = busyDays(calVisibleJobs(week.start, week.end))
  return html`<div id="cal-week-strip" class="cal-strip" role="toolbar" aria-label="Days of this week" ${oneStop()}>
    ${daysOf(week).map(
      (date) =>
        html`<button
          type="button"
          class=${dayClass(date, today)}
          data-day=${dayOfDate(date)}
          aria-label=${formatLongDate(date)}
          aria-current=${sameDay(date, today) ? 'date' : nothing}
          aria-pressed=${String(sameDay(date, state.selectedDate))}
          @click=${() => goTo(date)}
        >
          <span class="cal-strip-name">${WEEKDAYS[date.getDay()]![0]}</span>
          <span class="cal-date">${date.getDate()}</span>
          <i class="cal-dot" ?data-busy=${busy.has(dayNumber(date))}></i>
        </button>`,
    )}
  </div>`
}

function goTo(date: Date): void {
  selectDay(date)
  const day = document.querySelector(`[data-agenda-day="${dayOfDate(date)}"]`)
  // The earlier days may have been folded away by hand.
  day?.closest('details')?.toggleAttribute('open', true)
  // Comes after the opening, because content of a closed details element has no place on the page
  // to scroll to.
  day?.scrollIntoView()
}
