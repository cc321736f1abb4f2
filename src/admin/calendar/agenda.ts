import { html, nothing, type TemplateResult } from 'lit-html'
import { formatAgendaDate } from '../../shared/business/formats.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { EVENTS } from '../../shared/business/store.ts'
import { unseen } from '../../shared/business/unseen.ts'
import { periodRevenue } from '../../shared/rules/calendar/calendar-kpis.ts'
import { type AgendaDay, agendaDays } from '../../shared/rules/calendar/calendar-layout.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { counted } from '../../shared/rules/values/text.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { jobCard } from '../core/lists/job-card.ts'
import { calendarMoney as money } from './amounts.ts'
import { sameDay } from './day-marks.ts'
import type { Drawing } from './drawing.ts'
import { eventCard } from './event-box.ts'
import { renderCalendarViews } from './redraw.ts'
import { state } from './state.ts'

type Day = AgendaDay<JobRecord, CalendarEvent>

/**
 * How many cards are drawn on entering, frame by frame, until all of them stand there: none while the calendar around
 * them appears, then about as many as a screen shows. All in one go keeps a slow device from answering.
 */
const entering = [0, 6, 18, 36, 100, 160]
let isWaiting = false

function cardsAtOnce(count: number): number {
  const most = entering[0] ?? count
  if (most >= count) {
    entering.length = 0
    return count
  }
  // Whatever else draws the calendar until then draws as many.
  if (!isWaiting)
    requestAnimationFrame(() =>
      setTimeout(() => {
        isWaiting = false
        entering.shift()
        renderCalendarViews()
      }),
    )
  isWaiting = true
  return most
}

/**
 * The week as a list: only the days that have something. It begins with today; the days before are folded away until
 * somebody looks for one of them.
 */
export function agendaView({ jobs, period, today, minutesOf, isWhole }: Drawing): TemplateResult | typeof nothing {
  const days = agendaDays(jobs, EVENTS, period)
  if (!days.length) return nothingHere(isWhole, 'No jobs or events for this period.')
  let room = cardsAtOnce(days.reduce((sum, { events, jobs }) => sum + events.length + jobs.length, 0))
  const draw = (list: Day[]) =>
    list.map((day) => {
      const group = room > 0 ? dayGroup(day, today, minutesOf, room) : nothing
      room -= day.events.length + day.jobs.length
      return group
    })
  const past = days.filter(({ date }) => date < today)
  if (period.end < today || !past.length || past.length === days.length)
    return html`<div ${stepped('Jobs and events')}>${draw(days)}</div>`
  const jobCount = past.reduce((sum, day) => sum + day.jobs.length, 0)
  const coming = draw(days.slice(past.length))
  return html`<details class="cal-past" ?open=${state.selectedDate < today} ${stepped()}>
      <summary>
        ${icon('chevr', 'sm')} Earlier this week${jobCount ? ` · ${counted(jobCount, 'job')}` : ''}
      </summary>
      ${draw(past)}
    </details>
    <div ${stepped('Jobs and events')}>${coming}</div>`
}

function dayGroup(day: Day, today: Date, minutesOf: Drawing['minutesOf'], most: number): TemplateResult {
  return html`<section class="cal-day" data-agenda-day=${dayOfDate(day.date)}>
      <header class="apart cal-day-head ${sameDay(day.date, today) ? 'is-today' : ''}">
        <h2>${sameDay(day.date, today) ? 'Today · ' : ''}${formatAgendaDate(day.date)}</h2>
        ${day.jobs.length ? html`<span>${money(periodRevenue(day.jobs))}</span>` : nothing}
      </header>
      <div class="cal-cards">
        ${day.events.map(eventCard)}
        ${day.jobs.slice(0, most).map((job) => jobCard(job, { money, minutesOf }))}
      </div>
    </section>`
}

export function nothingHere(isWhole: boolean, text: string): TemplateResult | typeof nothing {
  return isWhole ? emptyState({ icon: 'cal', title: unseen('jobs', 'events') || text }) : nothing
}
