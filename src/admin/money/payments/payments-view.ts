/*
 * Draws the payments page: totals on top, then search, limits and status chips, then one card per
 * job. Each job becomes a row, a finder over those rows applies the search, days and method, and
 * the status chip narrows the result last, before it is sorted and cut to what the list shows. The
 * choices live in module state (the list, the filter, the limits and the open card), so they
 * outlast a single draw. Handlers change that state and the page is then drawn again from it. Rows
 * and totals are computed through oncePerChange, apart from the drawing.
 */
import { unseen } from '../../../shared/business/unseen.ts'
import './payments-view.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { fmt } from '../../../shared/business/money.ts'
import { isPartMissing, missingNotice, onceAllIsThere } from '../../../shared/business/part-missing.ts'
import { currentPrefs } from '../../../shared/business/preferences.ts'
import { JOBS, oncePerChange } from '../../../shared/business/store.ts'
import { deviceToday } from '../../../shared/business/today.ts'
import {
  countPayments,
  filterPayments,
  PAYMENT_STATUSES,
  paymentFinder,
  sortPayments,
} from '../../../shared/rules/lists/lists.ts'
import { PAYMENT_METHODS } from '../../../shared/rules/money/payment-methods.ts'
import { dateOfDay } from '../../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { datePicker, dropTyping } from '../../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import { searchField } from '../../../shared/ui/fields/search-field.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { stats } from '../../../shared/ui/lists/stat.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { pageHead } from '../../../shared/ui/page/page-head.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet.ts'
import { ListChoice } from '../../core/lists/list-choice.ts'
import { type Direction, sortButton } from '../../core/lists/list-controls.ts'
import { ListFilter } from '../../core/lists/list-filter.ts'
import { ownJobsNotice } from '../../core/own-jobs.ts'
import { redraw, type View } from '../../core/views.ts'
import { paymentCard } from './payment-card.ts'
import { moneyFigures, type PaymentRow, paymentRow } from './payment-rows.ts'

/** What every job has brought in and still owes. */
export const paymentsView: View = {
  follows: null,
  draw: (host) => render(view(), host),
  opened: () => list.toTop(),
}

/**
 * An empty value means no limit. This object is also what clearing goes back to, so it must not be
 * changed in place.
 */
const NO_LIMITS = { from: '', to: '', method: '' }
/** Days and a method, which few people need. */
let limits = NO_LIMITS
const list = new ListChoice(18, { query: '', direction: 'desc' as Direction, showsLimits: false })
const filter = new ListFilter(list, {
  label: 'Filter payments',
  values: ['Past due', ...PAYMENT_STATUSES],
  storedAs: 'tovrena.payments.filter',
})
/** The job whose card shows its buttons. */
let openId = ''

/**
 * The business day is read once for the whole batch, so every row is judged past due against the
 * same day. The result is a search function over the finished rows, which view calls with the
 * current choices.
 */
const choose = oncePerChange(() => {
  const day = TovrenaTZ.businessDay()
  return paymentFinder(JOBS.map((job) => paymentRow(job, day)))
})
/**
 * The week start comes from the calendar preferences and decides which payments fall into the
 * weekly tile.
 */
const figures = oncePerChange(() => moneyFigures(JOBS, deviceToday(), currentPrefs.cal.week_start))

/**
 * One id is kept, so opening a card closes the one that was open, and pressing the open card
 * closes it.
 */
function toggle(id: string): void {
  openId = id === openId ? '' : id
  redraw()
}

function limit(choice: Partial<typeof limits>): void {
  // A new object is made each time, because limits may still be NO_LIMITS itself, and writing into
  // that would spoil what clearing restores.
  limits = { ...limits, ...choice }
  // The limits are held outside the list's own choices, so the list is told of a change that
  // carries none of its fields.
  list.change({})
}

function clearLimits(): void {
  // The button that calls this sits inside the panel, so the element is there whenever it is
  // pressed. Text typed into the fields is separate from limits, and resetting the limits alone
  // would not address it.
  dropTyping(document.getElementById('payments-filters')!)
  limit(NO_LIMITS)
}

function view(): TemplateResult {
  const { from, to, method } = limits
  // The limits are kept as day strings and turned into dates here, on each draw.
  const found = choose()({ from: dateOfDay(from), to: dateOfDay(to), method, query: list.now.query })
  // Counted before the status chip is applied, so each chip shows how many jobs it would leave
  // under the same search, days and method. Counting after it would make the other chips depend on
  // the chosen one.
  const counts = countPayments(found)
  return html`${pageHead({ title: 'Payments' })} ${ownJobsNotice()} ${tiles()}
    <div class="toolbar page-filters pay-tools">
      ${searchField({
        id: 'payments-search',
        label: 'Search payments',
        placeholder: 'Search customer, job # or payment #',
        value: list.now.query,
        onInput: list.search,
      })}
      ${limitsButton()} ${sortButton('payments-sort', list.now.direction, (direction) => list.change({ direction }))}
      ${list.now.showsLimits ? limitsPanel() : nothing} ${filter.chips((status) => onceAllIsThere(counts[status]))}
    </div>
    ${missingNotice('payments')} ${cards(filterPayments(found, { status: filter.now }))}`
}

function tiles(): TemplateResult {
  // What remains in collected are the three sums that cameInBefore also has, so one key picks both
  // a sum and the part of it paid by gift card or credit. For example, 75.70 collected can carry a
  // note of 6.00.
  const { cameInBefore, outstanding, cancelled, pendingDeposits, ...collected } = figures()
  const tile = (label: string, value: unknown) => ({ label, value: onceAllIsThere(value) })
  const taken = (label: string, when: keyof typeof collected) => ({
    ...tile(label, fmt(collected[when])),
    note: cameInBefore[when] !== 0 && onceAllIsThere(html`${fmt(cameInBefore[when])} by gift card or credit`),
  })
  return stats(
    [
      taken('Total Collected', 'collected'),
      taken('Collected This Month', 'thisMonth'),
      taken('Collected This Week', 'thisWeek'),
      {
        ...tile('Outstanding Balance', fmt(outstanding)),
        note: cancelled && onceAllIsThere(html`${fmt(cancelled)} on cancelled jobs`),
      },
      tile('Pending Deposits', pendingDeposits),
    ],
    'payments-stats',
  )
}

function limitsButton(): TemplateResult {
  // A start day and a method make 2, shown as "(2)". The count goes into the aria-label as well,
  // since that label replaces the button's text for screen readers.
  const count = Object.values(limits).filter(Boolean).length
  const active = count ? ` (${count})` : ''
  return html`<button
    type="button"
    id="payments-filters-btn"
    class="btn"
    aria-label=${`Filters${active}`}
    aria-expanded=${list.now.showsLimits}
    aria-controls="payments-filters"
    @click=${() => list.change({ showsLimits: !list.now.showsLimits })}
  >
    ${icon('filter', 'sm')}<span>Filters</span>${active}
  </button>`
}

function limitsPanel(): TemplateResult {
  // The computed key makes each picker change its own end of the range and leave the other limits
  // alone.
  const day = (which: 'from' | 'to', label: string) =>
    labelled(
      { id: `pf-${which}`, label },
      datePicker({ id: `pf-${which}`, value: limits[which], onPick: (day) => limit({ [which]: day }) }),
    )
  return html`<div id="payments-filters" class="pay-limits">
    ${day('from', 'From')} ${day('to', 'To')}
    ${field({
      id: 'pf-method',
      label: 'Method',
      value: limits.method,
      options: [['', 'All methods'], ...PAYMENT_METHODS],
      onInput: (method) => limit({ method }),
    })}
    <button type="button" class="btn btn-text" @click=${clearLimits}>Clear filters</button>
  </div>`
}

function cards(found: readonly PaymentRow[]): TemplateResult {
  if (!found.length) {
    // It may be among those that are on their way.
    if (isPartMissing()) return html``
    // Every job has a row, even one without payments. With jobs present, an empty result therefore
    // comes from the search, the limits or the chip.
    const isNarrowed = JOBS.length > 0
    const title = isNarrowed ? 'No payments match this filter' : unseen('payments') || 'No payments yet'
    return emptyState({ id: 'payments-empty', icon: 'card', title, isNarrowed })
  }
  // The whole result is sorted before it is cut, so the first cards are the first of all matches
  // and not of an arbitrary part.
  const sorted = sortPayments(found, list.now.direction)
  // Cards are keyed by job id, so after sorting or filtering each element stays with its job
  // instead of being reused for another.
  return html`<div class="card-grid" id="payments-list" ${stepped('Payments')}>
      ${repeat(
        list.first(sorted),
        ({ job }) => job.id,
        (row) => paymentCard(row, { isOpen: row.job.id === openId, onToggle: toggle }),
      )}
    </div>
    ${list.more(sorted.length, 'jobs')}`
}
