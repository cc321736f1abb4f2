/*
 * Turns a day's jobs and timed events into blocks on a grid of time slots and draws the days as
 * columns beside the times. The layout step gives each block its rows and lanes, and the drawing
 * step turns those numbers into style variables. Days and blocks are paired by index, so both
 * arrays need the same order and length. Rows are positions in the drawing's slots, so both steps
 * have to work from the same slots.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtTime } from '../../shared/business/formats.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { layLanes, type Placed, type Span } from '../../shared/rules/calendar/calendar-lanes.ts'
import { slotsOfEvent } from '../../shared/rules/calendar/event-times.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { isWorkDay } from './day-marks.ts'
import type { Drawing, WeekDay } from './drawing.ts'
import { eventChip } from './event-box.ts'
import { jobChip } from './job-chip.ts'
import { rowOfNow, rowsOfJob, timeOutside } from './time-line.ts'

type Block = Placed<Span & { job?: JobRecord; event?: CalendarEvent }>

/** The day's jobs and timed events as blocks, from the slot they start in to the one they end in. */
export function layOut({ jobs, events }: WeekDay, { slots, minutesOf }: Drawing): Block[] {
  const rowsOf = rowsOfJob(slots)
  const spans: (Span & { job?: JobRecord; event?: CalendarEvent })[] = jobs.map((job) => ({
    job,
    ...rowsOf(job.time, minutesOf(job)),
  }))
  for (const event of events) {
    const covered = slotsOfEvent(event, slots)
    const from = slots.indexOf(covered[0] ?? '')
    // An event whose first covered slot is not in the list gets -1 and no block. One that covers
    // the second and third slots gets from 1 and to 3, so the end is exclusive.
    if (from >= 0) spans.push({ event, from, to: from + covered.length })
  }
  return layLanes(spans)
}

export function blockColumns(days: WeekDay[], blocks: Block[][], { slots }: Drawing): TemplateResult {
  // Counts the slots that share the hour of the first one: 08:00 and 08:30 give 2, so rows of
  // 26px. A count without a height of its own, or an empty list, falls back to 26 as well.
  const perHour = slots.filter((slot) => hourOf(slot) === hourOf(slots[0]!)).length
  return html`<div class="cal-week-row" style="--rows: ${slots.length}; --row: ${ROW_HEIGHTS[perHour] ?? 26}px">
    <div class="cal-time">${slots.map((slot) => html`<span>${fmtTime(slot)}</span>`)}</div>
    ${days.map(({ date }, index) => {
      const now = rowOfNow(slots, date)
      return html`<div class="cal-column ${isWorkDay(date) ? '' : 'is-off'}" data-day=${dayOfDate(date)}>
          ${blocks[index]!.map((placed) => block(placed, slots))}
          ${now === null ? nothing : html`<i class="cal-now" style="--from: ${now}"></i>`}
        </div>`
    })}
  </div>`
}

const hourOf = (slot: string) => slot.split(':')[0]
/** By the number of slots in an hour. */
const ROW_HEIGHTS: Record<number, number> = { 1: 48, 2: 26, 4: 20 }

function block(
  { job, event, from, to, lane, lanes }: Block,
  slots: readonly string[],
): TemplateResult | typeof nothing {
  // The length is a number of rows: from 1 to 3 gives 2. A block of a single row is marked as
  // short below.
  const place = `--from: ${from}; --length: ${to - from}; --at: ${lane}; --of: ${lanes}`
  const className = to - from > 1 ? 'cal-block' : 'cal-block is-short'
  const time = timeOutside(slots, (event ?? job)?.time)
  if (event) return eventChip(event, { className, place, time })
  if (!job) return nothing
  // Where a block begins is as exact as the slots are.
  const note = time || job.time === slots[from] ? '' : fmtTime(job.time)
  return jobChip(job, { className, place, time, note })
}
