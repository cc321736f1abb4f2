/*
 * Draws the week as one row per time slot, where jobs and events are chips in the cell of their
 * day. What each day holds and where its current time lies are worked out once before the rows are
 * drawn, then looked up by day and row.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtTime } from '../../shared/business/formats.ts'
import { daySlots } from '../../shared/rules/calendar/calendar-layout.ts'
import { isWorkDay } from './day-marks.ts'
import type { Drawing, WeekDay } from './drawing.ts'
import { eventChip } from './event-box.ts'
import { jobChip } from './job-chip.ts'
import { rowOfNow, timeOutside } from './time-line.ts'

/** A row for each slot that grows with what starts in it. */
export function slotRows(days: WeekDay[], { slots }: Drawing): TemplateResult[] {
  // The position may have a fraction: 3.5 draws the line in row 3 with a part of 0.5. With null
  // the day gets no line.
  const nows = days.map(({ date }) => rowOfNow(slots, date))
  // Indexed by day, then by row, so each day needs an entry for every slot in the order of the
  // slots.
  const filled = days.map(({ jobs, events }) => daySlots(jobs, events, slots))
  return slots.map(
    (slot, row) =>
      html`<div class="cal-week-row cal-week-slot">
      <span class="cal-time">${fmtTime(slot)}</span>
      ${days.map(({ date }, index) => {
        const now = nows[index]!
        const { jobs, starting, running } = filled[index]![row]!
        return html`<div class="cal-week-cell ${isWorkDay(date) ? '' : 'is-off'}">
          ${jobs.map((job) => jobChip(job, { time: timeOutside(slots, job.time) }))}
          ${starting.map((event) => eventChip(event, { time: timeOutside(slots, event.time) }))}
          ${running.map((event) => eventChip(event))}
          ${now !== null && Math.floor(now) === row ? html`<i class="cal-now" style="--part: ${now - row}"></i>` : nothing}
        </div>`
      })}
    </div>`,
  )
}
