/*
 * Draws one day from top to bottom: events that last all day, jobs for the whole day, the hours
 * with their jobs and events, and at last the jobs without a date. Jobs come already filtered in
 * the Drawing, while events are looked up here for the same period. The hours are laid out by
 * daySlots, and slotRow turns a slot into a row, with the line of the present time where it
 * belongs.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtTime } from '../../shared/business/formats.ts'
import { hasTime } from '../../shared/business/job-view.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { EVENTS } from '../../shared/business/store.ts'
import { daySlots, eventsByDay, type SlotContent } from '../../shared/rules/calendar/calendar-layout.ts'
import { dayNumber } from '../../shared/rules/time/days.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { jobCard } from '../core/lists/job-card.ts'
import { nothingHere } from './agenda.ts'
import { calendarMoney as money } from './amounts.ts'
import type { Drawing } from './drawing.ts'
import { eventBox, eventCard, eventTitle, privateMark } from './event-box.ts'
import { rowOfNow } from './time-line.ts'

/** One day along its hours, with everything that a job card tells. */
export function dayView({ jobs, period, slots, minutesOf, isWhole }: Drawing): TemplateResult | typeof nothing {
  // The map is keyed by day number, and a day without events may have no entry, hence the empty
  // list.
  const events = eventsByDay(EVENTS, period).get(dayNumber(period.start)) ?? []
  // While jobs are still on their way, nothingHere draws nothing, so the day is not called empty
  // too early.
  if (!jobs.length && !events.length) return nothingHere(isWhole, 'No jobs or events scheduled for this day.')
  const allDay = events.filter((event) => event.allDay)
  const allDayJobs = jobs.filter((job) => job.allDay)
  // Undated jobs get a section of their own below the hours, since no slot could hold them.
  const undated = jobs.filter((job) => job.undated)
  const cards = (list: JobRecord[]) => list.map((job) => jobCard(job, { money, minutesOf }))
  // Counted in rows from the first slot, with a fraction for the part of the row that has passed;
  // null draws no line.
  const now = rowOfNow(slots, period.start)
  return html`
    ${
      allDay.length
        ? html`<div class="flow cal-day-all">
            ${allDay.map((event) =>
              eventBox(event, 'cal-chip', html`${privateMark(event)}<span>${eventTitle(event)} (All Day)</span>`),
            )}
          </div>`
        : nothing
    }
    <div class="cal-timeline" ${stepped('Jobs and events')}>
      ${
        allDayJobs.length
          ? html`<div class="cal-slot">
              <span class="cal-slot-time">All day</span>
              <div class="cal-cards">${cards(allDayJobs)}</div>
            </div>`
          : nothing
      }
      ${daySlots(jobs.filter(hasTime), events, slots).map((slot, row) => slotRow(slot, now === null ? null : now - row, minutesOf))}
    </div>
    ${
      undated.length
        ? html`<section class="cal-day">
            <header class="apart cal-day-head"><h2>Not scheduled yet</h2></header>
            <div class="cal-cards">${cards(undated)}</div>
          </section>`
        : nothing
    }
  `
}

/**
 * Here now is relative to this row: with the present at 2.5, row 2 gets 0.5 and draws the line
 * halfway, row 1 gets 1.5 and row 3 gets -0.5, and neither draws it. The range includes 0 but not
 * 1, so on a boundary the line stands in the later row alone.
 */
function slotRow(
  { slot, jobs, starting, running }: SlotContent<JobRecord, CalendarEvent>,
  now: number | null,
  minutesOf: Drawing['minutesOf'],
): TemplateResult {
  // An event that merely runs on through this slot also keeps it from counting as free.
  const empty = !jobs.length && !starting.length && !running.length
  return html`<div class="cal-slot ${empty ? 'is-empty' : ''}">
    <span class="cal-slot-time">${fmtTime(slot)}</span>
    <div class="cal-cards">
      ${empty ? html`<span class="cal-free">—</span>` : nothing}
      ${jobs.map((job) => jobCard(job, { money, minutesOf }))}
      ${running.map((event) => eventBox(event, 'cal-running', html`<span>${eventTitle(event)}</span>`))}
      ${starting.map(eventCard)}
    </div>
    ${now !== null && now >= 0 && now < 1 ? html`<i class="cal-now" style="--part: ${now}"></i>` : nothing}
  </div>`
}
