import { html, nothing, type TemplateResult } from 'lit-html'
import { type Crowd, layLanes, type Placed, type Span } from '../../shared/rules/calendar-lanes.ts'
import { eventsByDay, jobsByDay } from '../../shared/rules/calendar-layout.ts'
import { daysOf } from '../../shared/rules/calendar-period.ts'
import { dayNumber, dayOfDate, WEEKDAYS } from '../../shared/rules/days.ts'
import { slotsOfEvent } from '../../shared/rules/event-times.ts'
import { statusSlug } from '../../shared/rules/job-status.ts'
import { fmtTime, formatLongDate } from '../core/formats.ts'
import { jobTitle } from '../core/job-card.ts'
import type { CalendarEvent } from '../core/records/event.ts'
import type { JobRecord } from '../core/records/job.ts'
import { screens } from '../core/screens.ts'
import { EVENTS } from '../core/store.ts'
import { dayClass, isWorkDay, sameDay } from './day-marks.ts'
import type { Drawing } from './drawing.ts'
import { eventBox, eventTitle, privateMark } from './event-box.ts'
import { chipEdge, chipName, chipText } from './job-chip.ts'
import { selectDay } from './navigate.ts'
import { rowOfNow, rowsOfJob } from './time-line.ts'

type Entry = { job: JobRecord } | { event: CalendarEvent }

/** More would be too narrow to read; the rest is one tap away in the day view. */
const MOST_LANES = 5

interface WeekDay {
  date: Date
  allDay: CalendarEvent[]
  placed: Placed<Entry>[]
  crowds: Crowd<Entry>[]
}

/** Seven days side by side along the hours. A job stands in the slot it starts in and reaches as far as it lasts. */
export function weekView(drawing: Drawing): TemplateResult {
  const { today, slots } = drawing
  const days = layOut(drawing)
  const now = rowOfNow(slots)
  const columns = days.map(({ placed }) => `minmax(max(var(--col), ${mostLanes(placed)} * var(--lane)), 1fr)`)
  return html`<div id="week-grid" class="cal-week" style="--days: ${columns.join(' ')}; --rows: ${slots.length}">
    <div class="cal-week-head">
      <span></span>
      ${days.map(({ date }) => dayHead(date, today))}
    </div>
    <div class="cal-week-body" @scroll=${keepHeadAbove}>
      ${days.some(({ allDay }) => allDay.length) ? allDayRow(days) : nothing}
      <div class="cal-week-hours cal-step-${stepOf(slots)}">
        <div class="cal-times">
          ${slots.map((slot) => html`<span class=${/:00/.test(slot) ? 'is-hour' : ''}>${fmtTime(slot)}</span>`)}
        </div>
        ${days.map(
          (day) =>
            html`<div class="cal-column ${isWorkDay(day.date) ? '' : 'is-off'}" data-day=${dayOfDate(day.date)}>
              ${day.placed.map(block)} ${day.crowds.map((crowd) => crowdBlock(crowd, day.date))}
              ${now !== null && sameDay(day.date, today) ? html`<i class="cal-now" style="--from: ${now}"></i>` : nothing}
            </div>`,
        )}
      </div>
    </div>
  </div>`
}

function layOut({ jobs, period, slots, minutesOf }: Drawing): WeekDay[] {
  const jobDays = jobsByDay(jobs)
  const eventDays = eventsByDay(EVENTS, period)
  const rowsOf = rowsOfJob(slots)
  return daysOf(period).map((date) => {
    const events = eventDays.get(dayNumber(date)) ?? []
    const spans: Span<Entry>[] = []
    for (const job of jobDays.get(dayNumber(date)) ?? []) {
      spans.push({ entry: { job }, ...rowsOf(job.time, job.allDay ? null : minutesOf(job)) })
    }
    for (const event of events) {
      const covered = event.allDay ? [] : slotsOfEvent(event, slots)
      const from = slots.indexOf(covered[0] ?? '')
      if (from >= 0) spans.push({ entry: { event }, from, to: from + covered.length })
    }
    return { date, allDay: events.filter(({ allDay }) => allDay), ...layLanes(spans, MOST_LANES) }
  })
}

const mostLanes = (placed: Placed<Entry>[]) => Math.max(1, ...placed.map(({ lanes }) => lanes))

function stepOf(slots: readonly string[]): string {
  const perHour = slots.filter((slot) => slot.split(':')[0] === slots[0]?.split(':')[0]).length
  return perHour > 2 ? 'quarter' : perHour > 1 ? 'half' : 'hour'
}

function dayHead(date: Date, today: Date): TemplateResult {
  return html`<button
    type="button"
    class="cal-week-day ${dayClass(date, today)}"
    aria-label=${formatLongDate(date)}
    aria-current=${sameDay(date, today) ? 'date' : nothing}
    @click=${() => selectDay(date)}
  >
    ${WEEKDAYS[date.getDay()]!.slice(0, 3)} <span class="cal-date">${date.getDate()}</span>
  </button>`
}

function allDayRow(days: WeekDay[]): TemplateResult {
  return html`<div class="cal-all-day">
    <span class="cal-all-day-name">All day</span>
    ${days.map(
      ({ date, allDay }) =>
        html`<div class=${isWorkDay(date) ? '' : 'is-off'}>
          ${allDay.map((event) => eventBox(event, 'cal-chip', html`${privateMark(event)}<span>${eventTitle(event)}</span>`))}
        </div>`,
    )}
  </div>`
}

const place = ({ from, to, lanes }: { from: number; to: number; lanes: number }, lane: number) =>
  `--from: ${from}; --length: ${to - from}; --at: ${lane}; --of: ${lanes}`

function block(placed: Placed<Entry>): TemplateResult {
  const { entry, lane } = placed
  if ('event' in entry) {
    const { event } = entry
    const title = html`${privateMark(event)}<span>${eventTitle(event)}</span>`
    return eventBox(event, 'cal-chip cal-block', title, place(placed, lane))
  }
  const { job } = entry
  return html`<button
    type="button"
    class="cal-chip cal-job cal-block badge-${statusSlug(job.status)}"
    data-job-id=${job.id}
    data-status=${statusSlug(job.status)}
    style="${place(placed, lane)}; ${chipEdge(job)}"
    aria-label=${chipName(job)}
    title=${chipName(job)}
    @click=${() => screens.openJob?.(job.id)}
  >
    <span>${chipText(job)}</span><small>${jobTitle(job)}</small>
  </button>`
}

function crowdBlock(crowd: Crowd<Entry>, date: Date): TemplateResult {
  const count = crowd.entries.length
  return html`<button
    type="button"
    class="cal-chip cal-crowd cal-block"
    style=${place(crowd, crowd.lanes - 1)}
    aria-label="${count} more on ${formatLongDate(date)}"
    @click=${() => selectDay(date, 'day')}
  >
    <span>+${count}</span>
  </button>`
}

/** Where the days are wider than the screen, their names move along with them. */
function keepHeadAbove({ currentTarget }: Event): void {
  const body = currentTarget as HTMLElement
  if (body.previousElementSibling) body.previousElementSibling.scrollLeft = body.scrollLeft
}

/** Brings the selected day into view where not all seven fit. */
export function scrollToSelectedDay(): void {
  const body = document.querySelector<HTMLElement>('.cal-week-body')
  const head = document.querySelector<HTMLElement>('.cal-week-day.is-selected')
  const first = document.querySelector<HTMLElement>('.cal-week-day')
  if (body && head && first) body.scrollLeft = head.offsetLeft - first.offsetLeft
}
