import { html, nothing, type TemplateResult } from 'lit-html'
import { formatLongDate } from '../../shared/business/formats.ts'
import { hasTime } from '../../shared/business/job-view.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { EVENTS } from '../../shared/business/store.ts'
import { eventsByDay, jobsByDay } from '../../shared/rules/calendar/calendar-layout.ts'
import { daysOf } from '../../shared/rules/calendar/calendar-period.ts'
import { dayNumber, WEEKDAYS } from '../../shared/rules/time/days.ts'
import { oneStop, stepped } from '../../shared/ui/lists/stepped.ts'
import { dayClass, isWorkDay, sameDay } from './day-marks.ts'
import type { Drawing, WeekDay } from './drawing.ts'
import { eventChip } from './event-box.ts'
import { jobChip } from './job-chip.ts'
import { selectDay } from './navigate.ts'
import { blockColumns, layOut } from './week-blocks.ts'
import { slotRows } from './week-slots.ts'

/** Quotes wait on today for their day, so there can be many: the others are a tap away. */
const MOST_ALL_DAY = 3

/** More blocks side by side could not be read. */
const MOST_LANES = 4

/**
 * Seven days side by side along the hours. Jobs are as tall as they last, so that free time shows; in weeks too busy
 * for that every job is a short chip in the slot where it starts.
 */
export function weekView(drawing: Drawing): TemplateResult {
  const { today, jobs, period } = drawing
  const jobDays = jobsByDay(jobs)
  const eventDays = eventsByDay(EVENTS, period)
  const days = daysOf(period).map((date) => weekDay(date, jobDays, eventDays))
  const blocks = days.map((day) => layOut(day, drawing))
  const lanes = blocks.map((placed) => Math.max(1, ...placed.map((block) => block.lanes)))
  const busy = Math.max(...lanes) > MOST_LANES
  const widths = lanes.map((count) => (busy ? 'var(--col)' : `max(var(--col), ${count} * var(--lane))`))
  const columns = widths.map((width) => `minmax(${width}, 1fr)`).join(' ')

  return html`<div id="week-grid" class="cal-week" style="--days: ${columns}; --least: ${widths.join(' + ')}">
    <div class="cal-week-head">
      <div class="cal-week-row" ${oneStop()}>
        <span class="cal-time"></span>
        ${days.map(({ date }) => dayHead(date, today))}
      </div>
    </div>
    <div class="cal-week-body" @scroll=${keepHeadAbove} ${stepped('Jobs and events')}>
      ${days.some(({ allDay }) => allDay.length) ? allDayRow(days) : nothing}
      ${busy ? slotRows(days, drawing) : blockColumns(days, blocks, drawing)}
    </div>
  </div>`
}

function weekDay(
  date: Date,
  jobDays: ReadonlyMap<number, JobRecord[]>,
  eventDays: ReadonlyMap<number, CalendarEvent[]>,
): WeekDay {
  const jobs = jobDays.get(dayNumber(date)) ?? []
  const events = eventDays.get(dayNumber(date)) ?? []
  return {
    date,
    jobs: jobs.filter(hasTime),
    events: events.filter((event) => !event.allDay),
    allDay: [
      ...events.filter((event) => event.allDay),
      ...jobs.filter((job) => job.allDay),
      ...jobs.filter((job) => job.undated),
    ],
  }
}

function dayHead(date: Date, today: Date): TemplateResult {
  return html`<button
    type="button"
    class="cal-week-day ${dayClass(date, today)}"
    aria-label=${formatLongDate(date)}
    aria-current=${sameDay(date, today) ? 'date' : nothing}
    @click=${() => selectDay(date)}
  >
    ${WEEKDAYS[date.getDay()]!.slice(0, 3)}<span class="cal-date">${date.getDate()}</span>
  </button>`
}

function allDayRow(days: WeekDay[]): TemplateResult {
  return html`<div class="cal-week-row cal-all-day">
    <span class="cal-time">All day</span>
    ${days.map(
      ({ date, allDay }) =>
        html`<div class="cal-week-cell ${isWorkDay(date) ? '' : 'is-off'}">
          ${allDay.slice(0, MOST_ALL_DAY).map((entry) => ('jobNumber' in entry ? jobChip(entry) : eventChip(entry)))}
          ${allDay.length > MOST_ALL_DAY ? moreAllDay(date, allDay.length - MOST_ALL_DAY) : nothing}
        </div>`,
    )}
  </div>`
}

const moreAllDay = (date: Date, count: number) => html`<button
  type="button"
  class="cal-chip cal-more"
  @click=${() => selectDay(date, 'day')}
>
  +${count} more
</button>`

/** Where the days are wider than the screen, their names move along with them. */
function keepHeadAbove({ currentTarget }: Event): void {
  const body = currentTarget as HTMLElement
  if (body.previousElementSibling) body.previousElementSibling.scrollLeft = body.scrollLeft
}

/** Brings the selected day into view where not all seven fit. */
export function scrollToSelectedDay(): void {
  const body = document.querySelector<HTMLElement>('.cal-week-body')
  const first = document.querySelector<HTMLElement>('.cal-week-day')
  const selected = document.querySelector<HTMLElement>('.cal-week-day.is-selected')
  if (body && first && selected) body.scrollLeft = selected.offsetLeft - first.offsetLeft
}
