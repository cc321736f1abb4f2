/*
 * Turns the entries of the schedule into cards that open a job or an event when pressed.
 * `scheduleCards` takes them in the order it is given and sorts nothing; the key an entry has,
 * `job` or `event`, decides which card is drawn. Both cards build their lines from parts that may
 * be empty and leave out what is missing. The `showDate` option runs through to both, as a list of
 * many days has to name the day where a list of today does not.
 */
import './cards.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  jobLastDay,
  jobPeopleNames,
  jobPlaceText,
  jobTitle,
  jobVehiclesInShort,
} from '../../shared/business/job-view.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { typeSlug } from '../../shared/rules/calendar/event-types.ts'
import * as TovrenaDropoff from '../../shared/rules/jobs/dropoff.ts'
import { statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { balanceDue } from '../../shared/rules/money/job-balance.ts'
import { each } from '../../shared/ui/lists/each.ts'
import { type IconName, icon } from '../../shared/ui/page/icons.ts'
import { deviceToday } from '../day.ts'
import { formatCurrency, formatShortDate, startLabel } from '../format.ts'
import { rights } from '../rights.ts'
import { screens } from '../screens.ts'
import { eventDatesText, eventTimeText } from './event-text.ts'
import type { Entry } from './order.ts'

export interface CardOptions {
  /** For lists of many days. */
  showDate?: boolean
}

/**
 * Without options `showDate` is undefined, which the cards read as a list of today.
 */
export const scheduleCards = (entries: readonly Entry[], options: CardOptions = {}) =>
  each(
    entries.map((entry) => ({ id: 'job' in entry ? entry.job.id : entry.event.id, entry })),
    ({ entry }) => ('job' in entry ? jobCard(entry.job, options) : eventCard(entry.event, options)),
  )

/** Other screens say "Scheduled" for a confirmed job; the team's word is the stored one. */
export const statusBadge = (status: string) => html`<span class="badge badge-${statusSlug(status)}">${status}</span>`

function jobCard(job: JobRecord, { showDate }: CardOptions): TemplateResult {
  // Zero or less counts as paid in full. A cancelled job shows neither a balance nor that it is
  // paid.
  const due = balanceDue(job)
  const day = formatShortDate(job.date)
  // Work of another day stands among today's while it goes on.
  const isAmongTodays = job.date < deviceToday() || (!showDate && job.date > deviceToday())
  const lastDay = jobLastDay(job)
  const time = lastDay ? `${startLabel(job)} – ${formatShortDate(lastDay)}` : startLabel(job)
  // The day stands on the card once at most: here, before the time, for work of another day, or
  // else in the line of the place. With today at 10 June, a job of 9 June at 9:00 PM starts with
  // its date in either kind of list, while one of 12 June has it beside the place if `showDate` is
  // set.
  const start = isAmongTodays ? `${day} · ${time}` : time
  const place = [showDate && !isAmongTodays && day, jobPlaceText(job)].filter(Boolean).join(' · ')
  // Names of the assigned people are only for those who may see everybody's jobs; the empty text
  // drops the whole line.
  const people = rights().seeAllJobs ? jobPeopleNames(job).join(', ') : ''
  return html`<button
    type="button"
    class="sc badge-${statusSlug(job.status)}"
    data-job-id=${job.id}
    @click=${() => screens.openJob?.(job.id)}
  >
    <span class="sc-line"><span class="sc-time">${start}</span>${statusBadge(job.status)}</span>
    <span class="sc-name">${job.customer.name}</span>
    <span class="sc-what">${[jobTitle(job), jobVehiclesInShort(job)].filter(Boolean).join(' — ')}</span>
    ${fact('car', TovrenaDropoff.chip(job))} ${fact('pin', place)}
    <span class="sc-line sc-money">
      <span>${formatCurrency(job.total)}</span>
      ${
        job.status === 'Cancelled'
          ? nothing
          : html`<span class=${due > 0 ? 'sc-due' : 'sc-paid'}>${due > 0 ? `Bal: ${formatCurrency(due)}` : 'Paid in Full'}</span>`
      }
    </span>
    ${people ? html`<span class="sc-fact">Assigned: ${people}</span>` : nothing}
  </button>`
}

function eventCard(event: CalendarEvent, { showDate }: CardOptions): TemplateResult {
  const when = [showDate && eventDatesText(event, formatShortDate), eventTimeText(event)].filter(Boolean).join(' · ')
  return html`<button
    type="button"
    class="sc sc-event ev-t-${typeSlug(event.type)}"
    data-event-id=${event.id}
    @click=${() => screens.openEvent?.(event.id)}
  >
    <span class="sc-time">${when}</span>
    <span class="sc-name">${event.title || event.type}</span>
    <span class="sc-fact">${eventKind(event)}</span>
    ${icon('chevr')}
  </button>`
}

/**
 * Both places that use it wrap it in an element with the `ev-t-` class of the type.
 */
export const eventKind = ({ type, isPrivate }: CalendarEvent) =>
  html`<span class="ev-dot"></span>${type}${isPrivate ? html` · ${icon('lock', 'sm')}Private` : nothing}`

/**
 * Empty text gives nothing at all, so that no icon stands alone.
 */
const fact = (name: IconName, text: string) =>
  text ? html`<span class="sc-fact">${icon(name, 'sm')}<span>${text}</span></span>` : nothing
