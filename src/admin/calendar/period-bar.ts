/*
 * Shows the name of the period, the money and hours of its dated jobs, and on request a table of
 * what that money is for. The drawing supplies the jobs and says through isWhole whether figures
 * may be shown yet. The choice between the two kinds of totals lives in the shared state, and
 * changing it redraws the calendar, which decides anew whether the table appears.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { button as moneyEye } from '../../shared/business/money.ts'
import { packageNames } from '../../shared/business/package-names.ts'
import { onceAllIsThere } from '../../shared/business/part-missing.ts'
import { canDo, seesAllJobs } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { catalog } from '../../shared/business/store.ts'
import { unseen } from '../../shared/business/unseen.ts'
import { formatHours, lineItemBreakdown, periodTotals } from '../../shared/rules/calendar/calendar.ts'
import { periodLabel } from '../../shared/rules/calendar/calendar-period.ts'
import { oneStop } from '../../shared/ui/lists/stepped.ts'
import { calendarMoney, mayNotSeeRevenue } from './amounts.ts'
import type { Drawing } from './drawing.ts'
import { standsAbove } from './kpis.ts'
import { renderCalendarViews } from './redraw.ts'
import { chooseTotals, state, type Totals } from './state.ts'

/**
 * The values are what state.calTotals can hold; breakdown checks for the second one.
 */
const MODES: { value: Totals; label: string }[] = [
  { value: 'overall', label: 'Overall' },
  { value: 'lineitems', label: 'Line items' },
]

/** A quote without a day stands on today, but is no part of what today brings in. */
const hasDay = (job: JobRecord) => !job.undated

/** Where there is little room, what the totals tell is chosen in one row with the filters. */
export const isNarrow = matchMedia('(max-width: 1279px)')
// The choice of totals moves between this bar and the toolbar at that width, so crossing it needs
// a redraw.
isNarrow.addEventListener('change', renderCalendarViews)

/** Which days are shown, and what their jobs bring in and take. */
export function periodBar({ jobs, view, period, minutesOf, isWhole }: Drawing): TemplateResult {
  // Undated jobs are left out before adding up: with a dated job of 200 and an undated quote of
  // 100, only the 200 goes into the totals. The planned minutes come from the drawing's own
  // minutesOf.
  const timed = jobs
    .filter(hasDay)
    .map((job) => ({ status: job.status, total: job.total, plannedMinutes: minutesOf(job) }))
  const { total, minutes } = periodTotals(timed, [], catalog.index)
  // Hours are masked along with the money for those who may not see revenue, and this is checked
  // before isWhole, so they see the dots even while data is still coming in.
  const hidden = mayNotSeeRevenue()
  // Until the data is whole, the hours stay blank for everybody else and no sum is shown, since a
  // partial one would look like the real figure.
  return html`<div class="cal-period">
    <div class="cal-period-text">
      <h2 id="cal-period-label" aria-live="polite">${periodLabel(period)}${seesAllJobs() ? '' : canDo('jobs', 'view') ? ' · your jobs only' : ' · without jobs'}</h2>
      <p class="cal-figures" ?hidden=${!canDo('jobs', 'view')}>
        <strong id="cal-period-revenue" class=${isWhole && standsAbove(view, period, total) ? 'cal-known' : nothing}>${isWhole ? calendarMoney(total) : onceAllIsThere('')}</strong>
        <span id="cal-period-hours" class="money">${hidden ? '••••' : isWhole ? formatHours(minutes) : ''}</span>
      </p>
    </div>
    ${isNarrow.matches ? nothing : totalsChoice()} ${mayNotSeeRevenue() ? nothing : moneyEye()}
  </div>`
}

/**
 * Drawn here on wide screens and by the toolbar on narrow ones, under the same condition turned
 * round, so that its id stands in the page only once.
 */
export function totalsChoice(): TemplateResult {
  return html`<div id="cal-totals-seg" class="seg" role="group" aria-label="Totals view" ${oneStop()}>
    ${MODES.map(
      ({ value, label }) =>
        html`<button
            type="button"
            aria-pressed=${String(value === state.calTotals)}
            @click=${() => {
              chooseTotals(value)
              renderCalendarViews()
            }}
          >
            ${label}
          </button>`,
    )}
  </div>`
}

/** What the period's money is for. */
export function breakdown({ jobs, isWhole }: Drawing): TemplateResult | typeof nothing {
  // A table from incomplete data would give wrong sums, so it waits for isWhole even when it was
  // chosen.
  if (state.calTotals !== 'lineitems' || !isWhole) return nothing
  // Uses the same hasDay filter as the bar, so both start from the same jobs. With no rows the
  // message stands above a table that holds just the total.
  const { rows, total } = lineItemBreakdown(jobs.filter(hasDay), packageNames())
  return html`<div id="cal-breakdown" class="card cal-breakdown">
    ${rows.length ? nothing : html`<p>${unseen('jobs') || 'No jobs in this period.'}</p>`}
    <table>
      <tbody>
        ${rows.map(
          ({ label, qty, amount }) =>
            html`<tr>
              <th scope="row">${label}</th>
              <td>×${qty}</td>
              <td>${calendarMoney(amount)}</td>
            </tr>`,
        )}
      </tbody>
      <tfoot>
        <tr>
          <th scope="row" colspan="2">Total</th>
          <td>${calendarMoney(total)}</td>
        </tr>
      </tfoot>
    </table>
  </div>`
}
