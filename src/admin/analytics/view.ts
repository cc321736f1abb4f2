/*
 * Draws the analytics page from the jobs and proposals in memory: key figures on top, then a card
 * for each chart. The chosen range and the set of cards flipped to tables live in module state,
 * and a change to either is followed by a redraw that computes the page again. Each card carries
 * its rows once, and chart and table are two ways of showing them. The pointer and keyboard events
 * of all charts are handled on the element around them.
 */
import './analytics.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { formatShortDate } from '../../shared/business/formats.ts'
import { packageNames } from '../../shared/business/package-names.ts'
import { canDo } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import { withTrueDates } from '../../shared/business/records/job.ts'
import { JOBS, oncePerChange, PROPOSALS } from '../../shared/business/store.ts'
import { deviceToday } from '../../shared/business/today.ts'
import { statusLabel, statusSlug } from '../../shared/rules/jobs/job-status.ts'
import * as TovrenaAnalytics from '../../shared/rules/lists/analytics.ts'
import { datePlusDays, dayNumber } from '../../shared/rules/time/days.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { filters } from '../../shared/ui/lists/filters.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { ownJobsNotice } from '../core/own-jobs.ts'
import { giftCardOrders } from '../core/slots/gift-card-orders.ts'
import { redraw, type View } from '../core/views.ts'
import { barChart } from './bar-chart.ts'
import { bucketLabel, columnChart } from './column-chart.ts'
import { keyFigures } from './key-figures.ts'
import { hideTip, markEvents } from './marks.ts'
import { type DataRow, figuresTable } from './table.ts'

/** How the business is doing over a period, worked out from what the console holds in memory. */
export const analyticsView: View = { draw: (host) => render(view(), host), follows: null, needsAll: true }

/** Stays as chosen while the page lives. */
const chosen = { range: 'month' as TovrenaAnalytics.RangeKey, tables: new Set<string>() }

/**
 * A card without a chart of its own gets bars drawn from its rows.
 */
interface ChartCard {
  id: string
  title: string
  subtitle: string
  valueHead: string
  rows: DataRow[]
  isMoney: boolean
  chart?: TemplateResult
}

/**
 * The array is shared by the key figures and the cards, so it is frozen against a stray sort or
 * push. That does not freeze the jobs in it.
 */
const allJobs = oncePerChange(() => Object.freeze(withTrueDates(JOBS)))

function view(): TemplateResult {
  // The tip element outlives a redraw, as lit-html applies the static hidden attribute just once.
  // An open tip has to be closed here, since its mark may change or go. On the first draw there is
  // no tip yet, which hideTip allows.
  hideTip()
  const jobs = allJobs()
  // The same week start goes into the range and into the revenue series, so that the weeks of both
  // agree.
  const weekStart = currentPrefs.cal.week_start
  const period = TovrenaAnalytics.rangeFor(chosen.range, deviceToday(), weekStart)
  // The end of a period is the first day after it, so the label goes one day back: an end of 1
  // June reads 31 May.
  return html`${pageHead({
    title: 'Analytics',
    note: html`<span id="an-range-label" aria-live="polite"
      >${formatShortDate(period.start)} – ${formatShortDate(datePlusDays(period.end, -1))}</span
    >`,
    filters: filters({
      id: 'an-ranges',
      label: 'Date range',
      value: chosen.range,
      onPick: chooseRange,
      filters: TovrenaAnalytics.RANGES.map((value) => ({ value, label: TovrenaAnalytics.RANGE_LABEL[value] })),
    }),
  })}
    ${ownJobsNotice()} ${beginsToday(period) ? justBegun() : nothing}
    ${keyFigures({ jobs, proposals: PROPOSALS, giftCardOrders: giftCardOrders() }, period, deviceToday())}
    <div id="an-charts" @pointerover=${markEvents} @pointerout=${markEvents} @focusin=${markEvents} @focusout=${markEvents} @keydown=${markEvents}>
      ${cards(jobs, period, weekStart).map(chartCard)}
    </div>
    <div id="an-tip" role="tooltip" hidden></div>`
}

/**
 * Compared by day number, because two Date objects are equal only when they are the same object.
 */
const beginsToday = ({ start }: TovrenaAnalytics.AnalyticsRange) => dayNumber(start) === dayNumber(deviceToday())

/** Nearly all figures are zero then. */
const justBegun = () =>
  noticeBar({ text: `${TovrenaAnalytics.RANGE_LABEL[chosen.range]} began today, so there is little to show yet.` })

function chooseRange(range: TovrenaAnalytics.RangeKey): void {
  // Stored before the redraw, since view reads the range from here.
  chosen.range = range
  redraw()
}

function cards(
  jobs: readonly TovrenaAnalytics.AnalyticsJob[],
  period: TovrenaAnalytics.AnalyticsRange,
  weekStart: string,
): ChartCard[] {
  // One series feeds the chart, its table and its subtitle. An empty series has no first bucket,
  // and the subtitle then says day.
  const revenue = TovrenaAnalytics.revenueSeries(jobs, period, weekStart)
  const byStatus = TovrenaAnalytics.jobsByStatus(jobs, period)
  // These two cards tell what customers paid, so they join the others below only for people who
  // may view payments.
  const collected: ChartCard[] = [
    {
      id: 'cust',
      title: 'Top customers',
      subtitle: 'Amount paid in this period',
      valueHead: 'Paid',
      rows: TovrenaAnalytics.topCustomers(jobs, period),
      isMoney: true,
    },
    {
      id: 'pay',
      title: 'Payments by method',
      subtitle: 'Amount collected',
      valueHead: 'Collected',
      rows: TovrenaAnalytics.paymentsByMethod(jobs, period),
      isMoney: true,
    },
  ]
  // The order here is the order on the page. Each id must be unique, as it names the card's
  // elements and remembers whether the card is flipped.
  return [
    {
      id: 'rev',
      title: 'Revenue over time',
      subtitle: `Completed jobs with tax, by ${revenue[0]?.byWeek ? 'week' : 'day'}`,
      valueHead: 'Revenue',
      rows: revenue.map((bucket) => ({ label: bucketLabel(bucket), value: bucket.value })),
      isMoney: true,
      chart: columnChart(revenue),
    },
    {
      id: 'status',
      title: 'Jobs by status',
      subtitle: 'Jobs scheduled in this period',
      valueHead: 'Jobs',
      rows: byStatus.map(({ label, value }) => ({
        label: statusLabel(label),
        value,
        tone: `badge-${statusSlug(label)}`,
      })),
      isMoney: false,
    },
    {
      id: 'svc',
      title: 'Top services',
      subtitle: 'Revenue from completed jobs, with tax',
      valueHead: 'Revenue',
      rows: TovrenaAnalytics.topServices(jobs, period, 8, packageNames()),
      isMoney: true,
    },
    ...(canDo('payments', 'view') ? collected : []),
  ]
}

function chartCard({ id, title, subtitle, valueHead, rows, isMoney, chart }: ChartCard): TemplateResult {
  const asTable = chosen.tables.has(id)
  const flip = () => {
    // Set.delete returns true if the id was there, so one line serves both ways: the first press
    // on "rev" adds it and shows the table, the second removes it and brings the chart back.
    if (!chosen.tables.delete(id)) chosen.tables.add(id)
    redraw()
  }
  // The buttons of the cards read alike, so each points to its card's title for screen readers.
  const actions = html`<button type="button" class="btn btn-text" aria-describedby="an-${id}-title" @click=${flip}>
    ${asTable ? 'Chart' : 'Table'}
  </button>`
  // Bars are built only when they are to be shown, while a chart that the card brings along has
  // been built already.
  return card(
    { id: `an-${id}`, title, sub: subtitle, actions },
    asTable ? figuresTable(title, rows, valueHead, isMoney) : (chart ?? barChart(title, rows, isMoney)),
  )
}
