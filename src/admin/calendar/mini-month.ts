/*
 * Draws the button with the month in view and, while its panel is open, a grid of that month's
 * days. Both read the calendar's shared state, and each click hands over to navigate or panels,
 * which change the state and redraw. Paging through months leaves the panel open, whereas picking
 * a day selects it, keeps the current view and closes the panel.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatLongDate } from '../../shared/business/formats.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { monthGrid } from '../../shared/rules/calendar/calendar-period.ts'
import { dayOfDate, MONTHS } from '../../shared/rules/time/days.ts'
import { oneStop } from '../../shared/ui/lists/stepped.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { dayClass, sameDay, weekdayHeads } from './day-marks.ts'
import { selectDay, shiftMonth } from './navigate.ts'
import { isPanelOpen, togglePanel } from './panels.ts'
import { currentView, state } from './state.ts'

/** Names the month that one looks at, and opens it to go to any day. */
export function miniMonth(today: Date): TemplateResult {
  // The month looked at, which can differ from the month of the selected day while somebody pages
  // through.
  const month = state.calendarViewDate
  const open = isPanelOpen('month')
  // Cut after three letters below, so that the rest has its own element for styling: September
  // becomes Sep and tember, while May leaves nothing over.
  const name = MONTHS[month.getMonth()]!
  // The panel's box stays in the page even when closed, because the button refers to it by id and
  // opening looks it up by that id. Only its content waits until it is open.
  return html`<div class="cal-month">
    <button
      type="button"
      id="cal-month-btn"
      class="btn btn-text cal-month-btn"
      aria-expanded=${String(open)}
      aria-controls="mini-calendar-panel"
      @click=${() => togglePanel('month')}
    >
      <span>${name.slice(0, 3)}<span class="cal-month-rest">${name.slice(3)}</span> ${month.getFullYear()}</span
      >${icon('chev', 'sm')}
    </button>
    <div id="mini-calendar-panel" class="cal-pop cal-mini" ?hidden=${!open}>${open ? body(month, today) : nothing}</div>
  </div>`
}

function body(month: Date, today: Date): TemplateResult {
  // The blanks fill the places before the first day, so that each date falls under its weekday for
  // the week start in the preferences.
  const { blanks, days } = monthGrid(month, currentPrefs.cal.week_start)
  return html`<div class="apart">
      <button type="button" class="btn btn-icon" aria-label="Previous month" @click=${() => shiftMonth(-1)}>
        ${icon('chevl')}
      </button>
      <strong aria-live=${currentView() === 'month' ? 'off' : 'polite'}>${MONTHS[month.getMonth()]} ${month.getFullYear()}</strong>
      <button type="button" class="btn btn-icon" aria-label="Next month" @click=${() => shiftMonth(1)}>
        ${icon('chevr')}
      </button>
    </div>
    <div class="cal-mini-grid" ${oneStop(7)}>
      ${weekdayHeads((name) => name.slice(0, 2))}
      ${Array.from({ length: blanks }, () => html`<span></span>`)}
      ${days.map(
        (day) =>
          html`<button
            type="button"
            class=${dayClass(day, today)}
            data-day=${dayOfDate(day)}
            aria-label=${formatLongDate(day)}
            aria-current=${sameDay(day, today) ? 'date' : nothing}
            aria-pressed=${String(sameDay(day, state.selectedDate))}
            @click=${() => selectDay(day)}
          >
            <span class="cal-date">${day.getDate()}</span>
          </button>`,
      )}
    </div>`
}
