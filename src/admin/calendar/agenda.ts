import { html, nothing, type TemplateResult } from 'lit-html'
import { periodRevenue } from '../../shared/rules/calendar-kpis.ts'
import { agendaDays } from '../../shared/rules/calendar-layout.ts'
import { dayOfDate } from '../../shared/rules/days.ts'
import { icon } from '../../shared/ui/icons.ts'
import { formatAgendaDate } from '../core/formats.ts'
import { jobCard } from '../core/job-card.ts'
import { EVENTS } from '../core/store.ts'
import { calendarMoney as money } from './amounts.ts'
import { sameDay } from './day-marks.ts'
import type { Drawing } from './drawing.ts'
import { eventCard } from './event-box.ts'

/** The week as a list: only the days that have something. */
export function agendaView({ jobs, period, today, minutesOf }: Drawing): TemplateResult | TemplateResult[] {
  const days = agendaDays(jobs, EVENTS, period)
  if (!days.length) return nothingHere('No jobs or events for this period.')
  return days.map(
    (day) => html`<section class="cal-day" data-agenda-day=${dayOfDate(day.date)}>
      <header class="cal-day-head ${sameDay(day.date, today) ? 'is-today' : ''}">
        <h2>${sameDay(day.date, today) ? 'Today · ' : ''}${formatAgendaDate(day.date)}</h2>
        ${day.jobs.length ? html`<span>${money(periodRevenue(day.jobs))}</span>` : nothing}
      </header>
      <div class="cal-cards">
        ${day.events.map(eventCard)}
        ${day.jobs.map((job) => jobCard(job, { money, minutesOf }))}
      </div>
    </section>`,
  )
}

export function nothingHere(text: string): TemplateResult {
  return html`<div class="empty">${icon('cal')}<p>${text}</p></div>`
}
