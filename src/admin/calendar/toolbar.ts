/*
 * Builds the calendar's upper bar: moving through time on one side, choice of view and filters on
 * the other. It keeps nothing itself; the caller passes the current view and today's date, and the
 * buttons call into navigate, which changes the shared state and redraws.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { type CalendarView, VIEWS } from '../../shared/rules/settings/prefs-calendar.ts'
import { oneStop } from '../../shared/ui/lists/stepped.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { calendarParts } from '../core/slots/calendar-parts.ts'
import { assignedChip } from './assigned-menu.ts'
import { filterChip } from './filter-panel.ts'
import { miniMonth } from './mini-month.ts'
import { goToToday, setCalendarView, shiftCalendarPeriod } from './navigate.ts'
import { isNarrow, totalsChoice } from './period-bar.ts'

/**
 * Typed as a full record, so a view added to CalendarView without a label here does not compile.
 */
const LABELS: Record<CalendarView, string> = { agenda: 'Agenda', week: 'Week', month: 'Month', day: 'Day', map: 'Map' }

export function toolbar(view: CalendarView, today: Date): TemplateResult {
  // Filtering VIEWS keeps its fixed order whatever order the preferences list them in: with map
  // and week enabled there, the buttons still follow VIEWS.
  const views = VIEWS.filter((name) => currentPrefs.cal.views.includes(name))
  // A missing calendar part yields undefined, which lit-html draws as nothing, so the other chips
  // simply move up.
  return html`<div class="apart cal-bar">
    <div class="cal-nav">
      ${miniMonth(today)}
      <button type="button" class="btn btn-icon" aria-label="Previous period" @click=${() => shiftCalendarPeriod(-1)}>
        ${icon('chevl')}
      </button>
      <button type="button" class="btn cal-today" @click=${goToToday}>Today</button>
      <button type="button" class="btn btn-icon" aria-label="Next period" @click=${() => shiftCalendarPeriod(1)}>
        ${icon('chevr')}
      </button>
    </div>
    <div class="cal-tools toolbar" role="toolbar" aria-label="Calendar views and filters">
      <div class="seg cal-views" ${oneStop()}>
        ${views.map(
          (name) =>
            html`<button
              type="button"
              data-calview=${name}
              aria-pressed=${String(name === view)}
              @click=${() => setCalendarView(name)}
            >
              ${LABELS[name]}
            </button>`,
        )}
      </div>
      <div class="line cal-choices">
        ${calendarParts()?.chip()} ${filterChip()} ${assignedChip()} ${isNarrow.matches ? totalsChoice() : nothing}
      </div>
    </div>
  </div>`
}
