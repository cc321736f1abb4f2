/*
 * Draws one person's timesheet for a week from a card whose sums are already worked out. The head,
 * which opens and closes the card, the figures and the report area are always there; the days with
 * their shifts, the estimates and the jobs are built only while the card is open. Which cards are
 * open, the breaks and the corrections come from the shared week state. Rows of shifts and
 * estimates lead to the same sheet, where they are edited or approved.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { employeeFace } from '../../../shared/business/job-view.ts'
import { fmtPay } from '../../../shared/business/money.ts'
import { screens } from '../../../shared/business/screens.ts'
import { findEmployee } from '../../../shared/business/store.ts'
import { jobNumberText } from '../../../shared/rules/jobs/job-words.ts'
import { dayOf } from '../../../shared/rules/pay/hours.ts'
import { hm } from '../../../shared/rules/pay/miles.ts'
import { known, type Lunch } from '../../../shared/rules/pay/pay-rows.ts'
import { shiftMinutes } from '../../../shared/rules/pay/pay-shifts.ts'
import {
  type CountedJob,
  type DayEstimate,
  memberName,
  revenueOf,
  type TimesheetCard,
  type WeekShift,
} from '../../../shared/rules/pay/timesheet-card.ts'
import { awaitsApproval } from '../../../shared/rules/pay/unconfirmed.ts'
import { hoursOf } from '../../../shared/rules/time/clock.ts'
import { type Day, shortDayLabel } from '../../../shared/rules/time/days.ts'
import { percentText } from '../../../shared/rules/values/typed-amount.ts'
import { avatar } from '../../../shared/ui/lists/avatar.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { redraw } from '../../core/views.ts'
import { amountOf } from './figure.ts'
import { clock, joined } from './format.ts'
import { reportArea } from './report.ts'
import { openShiftSheet } from './shift-sheet.ts'
import { state } from './week.ts'

/** One person's week: figures, what is reported of it, and in the detail the shifts and jobs behind it. */
export function timesheetCard(card: TimesheetCard, showsRevenue: boolean): TemplateResult {
  // Open cards are remembered by employee id outside the card, so they stay open over redraws. A
  // closed card keeps its empty detail element, because aria-controls in the head points to its
  // id.
  const isOpen = state.open.has(card.e.id)
  return html`<li class="card ts-card">
    ${head(card, isOpen)} ${figures(card, showsRevenue)} ${reportArea(card)}
    <div class="ts-detail" id="ts-d-${card.e.id}" ?hidden=${!isOpen}>${isOpen ? detail(card, showsRevenue) : nothing}</div>
  </li>`
}

function head(card: TimesheetCard, isOpen: boolean): TemplateResult {
  const { e, ep } = card
  const employee = findEmployee(e.id)
  const rate = known(ep?.hourly_rate)
  const percent = known(ep?.commission_pct)
  // A part that is null is left out, so somebody with only a commission gets just that. When both
  // are missing, the head says 'No pay set'.
  const pay = [
    ...(rate === null ? [] : [html`${fmtPay(rate)}/h`]),
    ...(percent === null ? [] : [`${percentText(percent)}% commission`]),
  ]
  const toggle = () => {
    // Set.delete answers whether the id was there. An open card is closed by that call alone; only
    // when nothing was removed is the id added.
    if (!state.open.delete(e.id)) state.open.add(e.id)
    redraw()
  }
  return html`<button
    type="button"
    class="ts-head"
    aria-expanded=${isOpen}
    aria-controls="ts-d-${e.id}"
    @click=${toggle}
  >
    ${employee ? avatar(employeeFace(employee)) : nothing}
    <span class="ts-who">
      <span class="sr-only">Shifts and jobs: </span><strong>${memberName(e)}</strong>
      <span class="row-sub">${pay.length ? joined(pay) : 'No pay set'}</span>
      ${badges(card)} ${miles(card)}
    </span>
    ${icon(isOpen ? 'chev' : 'chevr')}
  </button>`
}

function badges({ e, h, estimates }: TimesheetCard): TemplateResult | typeof nothing {
  // Marks that do not apply are false and are filtered out below. The comparison with false for
  // is_active matters: a missing value must not mark somebody as deactivated.
  const shown = [
    e.is_active === false && badge('Deactivated'),
    h.open && badge('On the clock', 'ok'),
    (h.estimated.length > 0 || estimates.length > 0) && badge('Estimated', 'accent'),
    h.missing.length > 0 && badge('Missing clock-out', 'warn'),
    h.long.length > 0 && badge('Check shift', 'warn'),
  ].filter((mark) => mark !== false)
  return shown.length ? html`<span class="ts-badges">${shown}</span>` : nothing
}

function miles({ miles }: TimesheetCard): TemplateResult | typeof nothing {
  const { legs, noLocation, missingOmw } = miles
  // With neither trips nor missing reports there is no line at all. With missing reports alone,
  // the distance is left out instead of showing 0.0 mi.
  if (!legs && !missingOmw.length) return nothing
  // For 12.34 miles and two legs without a location this reads "12.3 mi (2 without location)".
  const driven = `${miles.miles.toFixed(1)} mi${noLocation ? ` (${noLocation} without location)` : ''}`
  const missing = html`<span class="ts-warn">No On my way: ${missingOmw.map((number) => `#${jobNumberText(number)}`).join(', ')}</span>`
  return html`<span class="row-sub"
    >${joined([...(legs ? [driven] : []), ...(missingOmw.length ? [missing] : [])])}</span
  >`
}

function figures(card: TimesheetCard, showsRevenue: boolean): TemplateResult {
  const figure = (label: string, value: unknown, note: unknown = nothing) =>
    html`<div><dt>${label}</dt><dd>${value}${note}</dd></div>`
  return html`<div class="ts-sums">
    <dl class="figures ts-figures">
      ${figure('Shift', hm(card.shiftMin))} ${figure('Lunch', hm(card.lunchMin))}
      ${figure('Driving', hm(card.driving))} ${figure('Job time', hm(card.jobMin))} ${figure('Jobs', card.jobs)}
      ${showsRevenue ? figure('Revenue', fmtPay(card.revenue)) : nothing}
    </dl>
    <dl class="figures ts-figures ts-pay">
      ${figure('Hourly pay', amountOf(card.hourly), rateLine(card))}
      ${card.commOn ? [figure('Commission', amountOf(card.commission)), figure('Sale commission', amountOf(card.sale))] : nothing}
      ${figure('Tips', amountOf(card.tips))}
      <div class="sum-line ts-total"><dt>Total</dt><dd>${amountOf(card.total)}</dd></div>
    </dl>
  </div>`
}

/** "5h × $18.00 · 3h × $15.00": rates of shifts first, then those of jobs. */
function rateLine({ hourlyParts, shiftRates }: TimesheetCard): TemplateResult | typeof nothing {
  // Rates paid for shifts rank 0, other rates 1 and a missing rate 2. With 18 as the only shift
  // rate, parts at 15, null and 18 come out as 18, 15, null.
  const rank = (rate: number | null) => (rate === null ? 2 : shiftRates.includes(rate) ? 0 : 1)
  // Parts without minutes are dropped. As filter() makes a new array, the sort does not reorder
  // the list in the card, which others may read.
  const parts = hourlyParts.filter(({ minutes }) => minutes > 0).sort((a, b) => rank(a.rate) - rank(b.rate))
  if (!parts.length) return nothing
  const told = parts.map(({ rate, minutes }) => html`${hoursOf(minutes)} × ${rate === null ? 'not set' : fmtPay(rate)}`)
  return html`<small>${joined(told)}</small>`
}

function detail(card: TimesheetCard, showsRevenue: boolean): TemplateResult {
  // Goes through the days of the week in their order and skips those with neither a shift nor an
  // estimate. A shift belongs to the day of its clock-in, so one that runs past midnight is listed
  // once, under the day it began.
  const days = card.week.days.flatMap((day) => {
    const shifts = card.entries.filter((shift) => dayOf(shift.clock_in) === day)
    const estimate = card.estimates.find((estimate) => estimate.day === day)
    return shifts.length || estimate ? [dayOfWork(card, day, shifts, estimate)] : []
  })
  return html`${days.length ? days : html`<p class="row-sub">No shifts this week.</p>`}
    <button type="button" class="btn btn-text ts-add" @click=${() => openShiftSheet(card.e)}>
      ${icon('plus')} Add shift
    </button>
    ${
      card.jobsOut.length
        ? html`<h3 class="sum-line">Jobs</h3>
            ${rows(card.jobsOut.map((job) => jobLine(job, showsRevenue)))}`
        : nothing
    }`
}

function dayOfWork(card: TimesheetCard, day: Day, shifts: readonly WeekShift[], estimate?: DayEstimate) {
  // A shift without an entry in perEntry adds 0: one with 240 minutes and one without an entry
  // give 240. The estimate is not part of this sum, as it is not paid until approved.
  const worked = shifts.reduce((sum, { id }) => sum + (card.perEntry[id]?.worked ?? 0), 0)
  return html`<h3 class="sum-line">${shortDayLabel(day)} <span class="row-sub">${hm(worked)} worked</span></h3>
    ${rows([shifts.map((shift) => shiftRow(card, shift)), estimate ? estimateRow(card, estimate) : nothing])}`
}

const estimatedTag = (hint: string) => html`<span title=${hint}>${badge('Estimated', 'accent')}</span>`

const ENDED_WITH = {
  access: 'Closed when the person was deactivated.',
  tracking: 'Closed when hours were no longer tracked.',
} as const

/**
 * Says why a shift that waits for approval has the end it has. A recorded reason wins. Without
 * one, the days decide: in and out on Monday means the last activity was taken, in on Monday and
 * out on Tuesday means the clock ran overnight.
 */
function closedBy({ clock_in, clock_out, ended_with }: WeekShift): string {
  if (ended_with) return ENDED_WITH[ended_with]
  return dayOf(clock_in) === dayOf(clock_out)
    ? 'Closed from the last activity of that day.'
    : 'The clock ran overnight.'
}

function shiftRow(card: TimesheetCard, shift: WeekShift): TemplateResult {
  const waits = awaitsApproval(shift)
  // Breaks and corrections come from the loaded week, not from the card. Before it is loaded, the
  // row is drawn without them.
  const breaks = (state.loaded?.breaks ?? []).filter(({ time_entry_id }) => time_entry_id === shift.id)
  const correction = state.loaded?.edited.get(shift.id)
  const isMissing = card.h.missing.includes(shift.id)
  // Three cases: a stored clock-out shows its time, a shift listed in h.missing shows a warning,
  // and any other without an end is still running and shows 'now'.
  const end = shift.clock_out
    ? clock(shift.clock_out)
    : isMissing
      ? html`<span class="ts-warn">missing<span class="sr-only"> clock-out</span></span>`
      : 'now'
  return row({
    id: `ts-s-${shift.id}`,
    title: html`<span class="sr-only">${waits ? 'Review estimated shift: ' : 'Edit shift: '}</span>${clock(shift.clock_in)}
      – ${end}`,
    sub: lunchText(card, shift, breaks),
    end: html`<span class="ts-badges"
      >${waits ? estimatedTag(`${closedBy(shift)} Not paid until approved.`) : nothing}
      ${correction ? html`<span title="Changed by ${correction.by_email || 'a manager'}">${badge('Edited')}</span>` : nothing}
      ${waits ? 'Review' : nothing}</span
    >`,
    onOpen: () => openShiftSheet(card.e, { shift }),
  })
}

/** A shift without an end has no length that a lunch could be part of. */
function lunchText({ perEntry, h }: TimesheetCard, shift: WeekShift, breaks: readonly Lunch[]): string | undefined {
  if (!shift.clock_out && h.missing.includes(shift.id)) return undefined
  // Uses the minutes already worked out for the card. For a shift that has none there, they are
  // worked out here, with the present moment passed along for one that is still running.
  const { lunch } = perEntry[shift.id] ?? shiftMinutes(shift, breaks, new Date().toISOString())
  if (!lunch) return undefined
  const end = Date.parse(shift.clock_out ?? '')
  // A break counts as never ended when it has no end or when its end is not before the clock-out.
  // With a clock-out at 17:00, an end at 17:00 counts and one at 16:59 does not. The note appears
  // only for a shift that has a clock-out.
  const isUnended = breaks.some(({ end_at }) => !end_at || Date.parse(end_at) >= end)
  return `Lunch ${hm(lunch)}${shift.clock_out && isUnended ? ' · never ended, so it lasted until the clock-out' : ''}`
}

/**
 * There is no stored shift behind this row, so its id is made of the person and the day, and the
 * sheet is opened with the estimate instead of a shift.
 */
function estimateRow(card: TimesheetCard, estimate: DayEstimate): TemplateResult {
  return row({
    id: `ts-e-${card.e.id}-${estimate.day}`,
    title: html`<span class="sr-only">Review estimated shift: </span>${clock(estimate.start)} – ${clock(estimate.end)}`,
    sub: 'No clock-in · from their activity',
    end: html`<span class="ts-badges"
      >${estimatedTag('No clock-in that day: first to last activity (trips, work on jobs). Not paid until approved.')}
      Review</span
    >`,
    onOpen: () => openShiftSheet(card.e, { estimate }),
  })
}

/**
 * Lists what the person earned on one job and what is still open. Imported jobs get no 'not set'
 * hints for commission or tip. Amounts are compared with null, so a tip of 0 is shown as a tip and
 * not as missing.
 */
function jobLine({ job, commission, tip, imported, isTimeOpen }: CountedJob, showsRevenue: boolean): TemplateResult {
  const { openJob } = screens
  // Each entry is either text or a value such as false, null or undefined, which filter(Boolean)
  // takes out. If nothing is left, the row has no second line.
  const earned = [
    showsRevenue && html`Revenue ${fmtPay(revenueOf(job))}`,
    commission && commission.amount !== null && html`Commission ${fmtPay(commission.amount)}`,
    commission?.reason === 'not set' && !imported && 'Commission not set',
    tip !== null && html`Tip ${fmtPay(tip)}`,
    tip === null && !imported && 'Tip not set',
    isTimeOpen && 'Work time not confirmed',
  ].filter(Boolean)
  const number = jobNumberText(job.job_number)
  return row({
    group: `Job #${number}`,
    title: html`#${number} · ${shortDayLabel(job.service_date ?? '')} · ${job.status}`,
    sub: earned.length ? joined(earned) : undefined,
    actions: openJob
      ? html`<button type="button" class="btn btn-text" @click=${() => openJob(job.id, 'pay')}>Pay</button>`
      : undefined,
  })
}
