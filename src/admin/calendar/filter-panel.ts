/*
 * Lets people hide jobs by group and shows what is hidden. The state keeps lists of hidden values,
 * not of shown ones, so empty lists mean that everything is visible. The chip opens a panel of
 * checkboxes, and the summary offers a button for each group with something hidden. Every change
 * goes through hide, which stores complete new lists and redraws the calendar, chip, panel and
 * summary included.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { catalog } from '../../shared/business/store.ts'
import { type HideLists, hiddenCount } from '../../shared/rules/calendar/calendar.ts'
import { calFilterOptions, type FilterGroup, filterTagText } from '../../shared/rules/calendar/calendar-filters.ts'
import { statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { closePanel, isPanelOpen, togglePanel } from './panels.ts'
import { renderCalendarViews } from './redraw.ts'
import { chooseHidden, state } from './state.ts'

/** Hides jobs by status, source and service category. */
export function filterChip(): TemplateResult {
  // This one number drives the pressed look, the spoken label and the badge; at 0 the badge is
  // left out.
  const count = hiddenCount(state.calHide)
  // The dialog element is always drawn, but its content and the scrim behind it are there only
  // while it is open.
  const open = isPanelOpen('filters')
  return html`<div class="cal-filter">
    <button
      type="button"
      id="cal-filter-btn"
      class="chip"
      aria-pressed=${String(count > 0)}
      aria-haspopup="dialog"
      aria-expanded=${String(open)}
      aria-label=${count ? `Filters, ${count} active` : 'Filters'}
      @click=${() => togglePanel('filters')}
    >
      ${icon('filter', 'sm')}<span>Filters</span>${count ? html`<span id="cal-filter-count" class="cal-count">${count}</span>` : nothing}
    </button>
    ${open ? html`<div class="cal-scrim"></div>` : nothing}
    <div id="cal-filter-panel" class="cal-pop cal-filters" role="dialog" aria-labelledby="cal-filter-title" ?hidden=${!open}>
      ${open ? panel() : nothing}
    </div>
  </div>`
}

/**
 * Changes take effect at once, so "Done" just closes the panel and has nothing to save.
 */
function panel(): TemplateResult {
  return html`<header class="apart cal-filters-head">
      <button type="button" class="btn btn-text" @click=${() => hide({ status: [], source: [], category: [] })}>
        Reset
      </button>
      <h2 id="cal-filter-title">Filters</h2>
      <button type="button" class="btn btn-text" @click=${() => closePanel(true)}>Done</button>
    </header>
    <div class="cal-filters-body">
      ${calFilterOptions(catalog.index).map(
        (group) =>
          html`<fieldset>
            <legend class="fld-label">${group.title}</legend>
            ${group.options.map((option) => choice(group, option))}
          </fieldset>`,
      )}
    </div>`
}

/**
 * A ticked box means shown, the reverse of what is stored. With a and b hidden, unticking c stores
 * a, b, c, and ticking a stores b. The value is taken out before it is added, so it cannot stand
 * there twice. The live directive compares with the box itself, because a click changes that
 * without lit knowing.
 */
function choice({ key }: FilterGroup, { value, label }: FilterGroup['options'][number]): TemplateResult {
  const hidden = state.calHide[key]
  return html`<label class="cal-option">
    <input
      type="checkbox"
      .checked=${live(!hidden.includes(value))}
      @change=${({ target }: Event) => {
        const others = hidden.filter((other) => other !== value)
        hide({ ...state.calHide, [key]: (target as HTMLInputElement).checked ? others : [...others, value] })
      }}
    />
    ${label}${key === 'status' ? html`<span class="cal-tone badge-${statusSlug(value)}"></span>` : nothing}
  </label>`
}

/** What is hidden stays in sight, each group with a way to bring it back. */
export function filterSummary(): TemplateResult | typeof nothing {
  // Groups with nothing hidden get no tag, and without any tag the whole row disappears.
  const active = calFilterOptions(catalog.index).filter(({ key }) => state.calHide[key].length > 0)
  if (!active.length) return nothing
  return html`<div id="cal-filter-summary" class="flow cal-summary">
    ${active.map((group, index) => {
      const text = filterTagText(group, state.calHide[group.key])
      return html`<button
        type="button"
        class="chip"
        aria-pressed="true"
        aria-label="${text} — remove this filter"
        @click=${() => {
          hide({ ...state.calHide, [group.key]: [] })
          focusTag(index)
        }}
      >
        <span>${text}</span>${icon('x', 'sm')}
      </button>`
    })}
  </div>`
}

/**
 * Takes all the lists at once, so a caller who changes one group has to pass the others along.
 * Storing comes before the redraw, which reads them.
 */
function hide(lists: HideLists): void {
  chooseHidden(lists)
  renderCalendarViews()
}

/**
 * The pressed tag goes away with its filter, and the keyboard focus would be lost with it.
 */
function focusTag(index: number): void {
  const tags = document.querySelectorAll<HTMLElement>('#cal-filter-summary button')
  // Of three tags, removing the middle one focuses the one that moved up into its place; removing
  // the last focuses the one before it. When no tag is left, the filter chip takes the focus.
  const next = tags[index] ?? tags[index - 1] ?? document.getElementById('cal-filter-btn')
  next?.focus()
}
