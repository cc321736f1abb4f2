/*
 * Shows the mileage log of a chosen period with its total, and exports it as CSV. Choosing a
 * period goes through load, which shows placeholders and then calls read; a change in the followed
 * kinds calls read alone, so the table stays up meanwhile. Both fill the module's log and state,
 * from which view draws everything. Each read takes a token from ask first, and an answer that a
 * newer read has overtaken is dropped. Leaving the page clears the log and outdates a read under
 * way.
 */
import './mileage.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { guard } from 'lit-html/directives/guard.js'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { latest } from '../../shared/platform/latest.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { saveFile } from '../../shared/platform/save-file.ts'
import { MILEAGE_PERIODS, type MileagePeriod, mileagePeriod } from '../../shared/rules/pay/mileage-period.ts'
import { logCsv, type MileageLogRow, totals } from '../../shared/rules/pay/miles.ts'
import { type Day, dateOfDay } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { formatListDate, formatNumber } from '../../shared/rules/values/locale.ts'
import { counted } from '../../shared/rules/values/text.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { dataTable } from '../../shared/ui/lists/data-table.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { filters } from '../../shared/ui/lists/filters.ts'
import { placeholderRows } from '../../shared/ui/lists/placeholder.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { ListChoice } from '../core/lists/list-choice.ts'
import { readAgain, redraw, type View } from '../core/views.ts'
import { type MileageLog, readMileage } from './mileage-log.ts'

/** The company's business miles for taxes. */
export const mileageView: View = {
  draw: (host) => render(view(), host),
  opened: () => choose('this-month'),
  left(host) {
    // Outdates a read still under way, so that its answer can't fill the log again after the page
    // was left.
    ask()
    log = null
    render(nothing, host)
  },
  follows: { kinds: ['trips', 'customers'], readAgain: () => read() },
}

let period: MileagePeriod = 'this-month'
/**
 * Survives a new load and a failed one, so it may belong to an earlier period than the chosen one.
 * What is drawn from it therefore checks state as well.
 */
let log: MileageLog | null = null
let state: 'loading' | 'ready' | { failed: string } = 'loading'
const ask = latest()
const list = new ListChoice(50, {})

function choose(chosen: MileagePeriod): void {
  // Another period is another list, so it starts from the top again.
  list.toTop()
  void load(chosen)
}

async function load(chosen: MileagePeriod): Promise<void> {
  // Set before the redraw, so that the filter already shows the new choice while its trips are
  // loading.
  period = chosen
  state = 'loading'
  redraw()
  await read()
}

/**
 * Leaves state alone until there is an answer: after load that is 'loading', after a followed
 * change usually 'ready'. It catches a failed reading itself, so callers look at state to learn
 * how it went.
 */
async function read(): Promise<void> {
  const isCurrent = ask()
  // Worked out at each read, so a page left open past midnight gets the bounds of the new business
  // day.
  const { from, to } = mileagePeriod(period, TovrenaTZ.businessDay())
  try {
    const found = await readMileage(from, to)
    // After two quick choices, the answer to the first is dropped even if it comes last.
    if (!isCurrent()) return
    log = found
    state = 'ready'
  } catch (error) {
    if (!isCurrent()) return
    askAgain(error, readAgain)
    // What is shown stays until then.
    if (state === 'ready') return
    state = { failed: messageOf(error) }
  }
  redraw()
}

function view(): TemplateResult {
  return html`${pageHead({
    title: 'Mileage',
    actions: html`<button type="button" class="btn" id="mi-csv" ?disabled=${!log} @click=${busyClick(exportCsv)}>
      ${icon('download')}Export CSV
    </button>`,
    filters: html`${filters({
      id: 'mi-period',
      label: 'Period',
      value: period,
      onPick: choose,
      filters: Object.entries(MILEAGE_PERIODS).map(([value, label]) => ({ value: value as MileagePeriod, label })),
    })}
    <strong id="mi-total" aria-live="polite">${log && state === 'ready' ? totalText(log) : nothing}</strong>`,
  })}
    <p class="muted small mi-help">Your company's business miles for taxes: every trip once, even when two detailers rode together.</p>
    <div id="mi-body">${body()}</div>`
}

function body(): unknown {
  if (state === 'loading') return placeholderRows('Loading…')
  // Neither loading nor ready leaves only the object with the failure text.
  if (state !== 'ready') {
    return html`<div role="alert">
      ${emptyState({
        icon: 'warn',
        title: `Couldn't load the trips: ${state.failed}`,
        button: { label: 'Try again', onPress: again },
      })}
    </div>`
  }
  // A year of trips is long, and the view is drawn anew with every change of the business.
  return guard([log, list.length], () => log && trips(log))
}

/**
 * Reads the period at the time of the press, and goes through load so that placeholders replace
 * the error.
 */
const again = () => load(period)

/** Always with its year: the log is kept for long. */
const dateText = (day: Day) => formatListDate(dateOfDay(day), Number.NaN)

const milesText = (miles: number) => formatNumber(miles, 1)

/**
 * Sums the whole log, including trips that the table has not unfolded yet.
 */
function totalText({ trips }: MileageLog): string {
  const { miles, trips: count } = totals(trips)
  return `${milesText(miles)} mi · ${counted(count, 'trip')}`
}

function trips({ trips, lacksJobs }: MileageLog): TemplateResult {
  if (!trips.length) {
    return emptyState({
      icon: 'miles',
      title: 'No trips in this period.',
      hint: 'Trips are recorded when the team sends On my way.',
    })
  }
  // The notice stands above the table only if a leg named a job that could not be read.
  return html`${
    lacksJobs ? noticeBar({ tone: 'warn', text: 'You can\'t see every job; trips to the others show "Job".' }) : nothing
  }
    <div class="card" id="mi-table">
      ${dataTable({
        label: 'Trips',
        rows: list.first(trips),
        keyOf: (trip) => trip,
        columns: [
          { label: 'Date', cell: ({ date }) => html`<span class="mi-date">${dateText(date)}</span>` },
          { label: 'From', cell: ({ from }) => from },
          { label: 'To', cell: ({ to }) => to },
          { label: 'Business purpose', cell: ({ purpose }) => purpose },
          { label: 'Miles', isFigure: true, cell: miles },
        ],
      })}
    </div>
    ${list.more(trips.length, 'trips')}
    <p class="muted small mi-help">
      Miles are Google's driving distance from where On my way was sent, and from the last job back to your main shop.
      "—" = sent without location.
    </p>`
}

const ODD = "These miles don't fit the drive time"

/**
 * Null means that no distance is known and shows as a dash; 0 is a distance and shows as a number.
 * The reason for the badge is also given as hidden text, since a title alone may not be read out.
 */
const miles = ({ miles, check }: MileageLogRow) =>
  html`${
    check
      ? html`<span class="badge badge-warn" title=${ODD}>check<span class="sr-only">: ${ODD}</span></span> `
      : nothing
  }${miles === null ? '—' : milesText(miles)}`

/** The page may have stood open for days, while people drove on. */
async function exportCsv(): Promise<void> {
  await load(period)
  // A failed read leaves the former log in place, so a log alone doesn't prove that it is fresh.
  // Load has set state to 'loading', and only a read that succeeded makes it 'ready' again.
  if (!log || state !== 'ready')
    return showToast('The trips could not be read again, so nothing was exported.', 'error')
  try {
    // The name takes the bounds that these rows were read with, not the ones the period would give
    // now.
    await saveFile(`mileage-${log.from}-to-${log.to}.csv`, logCsv(log.trips), 'text/csv')
  } catch (error) {
    console.error('[mileage] not exported:', error)
    showToast('Export failed', 'error')
  }
}
