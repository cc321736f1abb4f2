/*
 * Lays out one month as a grid in which each day is a single button leading to that day's view.
 * Jobs and events are first sorted into maps by day number, and each cell then picks its own lists
 * from them. monthCell splits these into pills, dots and a count of what is left over, and the
 * cell draws that result without choosing anything itself.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatLongDate } from '../../shared/business/formats.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { EVENTS } from '../../shared/business/store.ts'
import { eventsByDay, jobsByDay, monthCell } from '../../shared/rules/calendar/calendar-layout.ts'
import { monthGrid } from '../../shared/rules/calendar/calendar-period.ts'
import { typeSlug } from '../../shared/rules/calendar/event-types.ts'
import { statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { dayNumber, dayOfDate } from '../../shared/rules/time/days.ts'
import { counted } from '../../shared/rules/values/text.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { dayClass, sameDay, weekdayHeads } from './day-marks.ts'
import type { Drawing } from './drawing.ts'
import { eventTitle, privateMark } from './event-box.ts'
import { firstName } from './job-chip.ts'
import { selectDay } from './navigate.ts'

/** A month at a glance; a day leads to its day view. */
export function monthView({ jobs, period, today }: Drawing): TemplateResult {
  // Blanks come before the first date in the grid; for a month that begins three places into the
  // week, three empty cells push day 1 into the fourth column.
  const { blanks, days } = monthGrid(period.start, currentPrefs.cal.week_start)
  const jobDays = jobsByDay(jobs)
  const eventDays = eventsByDay(EVENTS, period)
  return html`<div class="cal-month-grid" ${stepped('Days of this month', 7)}>
    ${weekdayHeads((name) => name.slice(0, 3))}
    ${Array.from({ length: blanks }, () => html`<span class="cal-blank"></span>`)}
    ${days.map((date) => {
      const key = dayNumber(date)
      return cell(date, today, jobDays.get(key) ?? [], eventDays.get(key) ?? [])
    })}
  </div>`
}

function cell(date: Date, today: Date, jobs: JobRecord[], events: CalendarEvent[]): TemplateResult {
  // Pills and dots are both put into the cell, whatever the size of the screen.
  const { eventPills, jobPills, more, eventDots, jobDots } = monthCell(jobs, events)
  // The name for screen readers counts the full lists, so it also includes the entries that the
  // pills leave out behind the "more" line. Everything inside is plain text and marks, as a button
  // may not hold further controls.
  return html`<button
    type="button"
    class="cal-cell ${dayClass(date, today)}"
    data-day=${dayOfDate(date)}
    aria-label=${cellName(date, jobs.length, events.length)}
    aria-current=${sameDay(date, today) ? 'date' : nothing}
    @click=${() => selectDay(date, 'day')}
  >
    <span class="cal-date">${date.getDate()}</span>
    <span class="cal-pills">
      ${eventPills.map(
        (event) =>
          html`<span class="cal-chip cal-event ev-t-${typeSlug(event.type)}"
            >${privateMark(event)}<span>${eventTitle(event)}</span></span
          >`,
      )}
      ${jobPills.map(
        (job) =>
          html`<span class="cal-chip cal-job badge-${statusSlug(job.status)}" data-status=${statusSlug(job.status)}
            ><span>${firstName(job)}</span></span
          >`,
      )}
      ${more > 0 ? html`<span class="cal-more">+${more} more</span>` : nothing}
    </span>
    <span class="cal-dots">
      ${eventDots.map((event) => html`<i class="cal-dot is-event ev-t-${typeSlug(event.type)}"></i>`)}
      ${jobDots.map((job) => html`<i class="cal-dot badge-${statusSlug(job.status)}"></i>`)}
    </span>
  </button>`
}

function cellName(date: Date, jobs: number, events: number): string {
  // A count of zero stays 0 after the && and is filtered out: three jobs and no events give the
  // date and the job count, without a word about events.
  return [formatLongDate(date), jobs && counted(jobs, 'job'), events && counted(events, 'event')]
    .filter(Boolean)
    .join(', ')
}
