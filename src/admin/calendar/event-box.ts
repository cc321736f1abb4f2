/*
 * Draws calendar events in the shapes the views need: a short chip, a fuller card, or a box with
 * content of the caller's own. Chip and card both go through eventBox, which sets the type's
 * colour class and decides whether the event can be opened. Titles, times and the private mark
 * come from small helpers, so an event reads the same in all shapes.
 */
import '../../shared/events/event-types.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { fmtTime } from '../../shared/business/formats.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import { screens } from '../../shared/business/screens.ts'
import { eventAriaLabel, eventTimeLabel } from '../../shared/rules/calendar/event-times.ts'
import { eventType, typeSlug } from '../../shared/rules/calendar/event-types.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import type { ChipOptions } from './job-chip.ts'

/**
 * An empty title falls back too, so a box is not left without words.
 */
export const eventTitle = (event: CalendarEvent) => event.title || 'Event'
const eventWhen = (event: CalendarEvent) => (event.allDay ? 'All day' : eventTimeLabel(event, fmtTime))

export const privateMark = (event: CalendarEvent) =>
  event.isPrivate ? html`<span class="cal-mark" title="Private">${icon('lock', 'sm')}</span>` : nothing

/** An event in its type's colour; a tap opens it. */
export function eventBox(event: CalendarEvent, className: string, content: unknown, style = ''): TemplateResult {
  // The same slug goes into the colour class and the data attribute.
  const slug = typeSlug(event.type)
  const classes = `${className} cal-event ev-t-${slug}`
  // The opener is optional and looked up at each drawing. Without one the event becomes a plain
  // div, so that no button stands there that does nothing when pressed.
  const open = screens.openEvent
  if (!open) return html`<div class=${classes} data-event-type=${slug} style=${style || nothing}>${content}</div>`
  return html`<button
    type="button"
    class="${classes} event-view-btn"
    data-event-id=${event.id}
    data-event-type=${slug}
    style=${style || nothing}
    aria-label=${eventAriaLabel(event, eventWhen(event))}
    @click=${() => open(event.id)}
  >
    ${content}
  </button>`
}

/** An event where there is room for its title. */
export function eventChip(event: CalendarEvent, { className = '', place, time }: ChipOptions = {}): TemplateResult {
  // Missing parts drop out before joining: a time of "9:00" and the title "Stocktaking" give "9:00
  // Stocktaking", and without a time the title stands alone with no leading space.
  const title = [time, eventTitle(event)].filter(Boolean).join(' ')
  return eventBox(event, `cal-chip ${className}`, html`${privateMark(event)}<span>${title}</span>`, place)
}

/** An event among job cards. */
export function eventCard(event: CalendarEvent): TemplateResult {
  // Unlike the chip, the card takes no place or time: it stands in the flow of a list and tells
  // its own time.
  return eventBox(
    event,
    'cal-event-card',
    html`<span class="cal-event-title">
        ${privateMark(event)}<strong class="cut">${eventTitle(event)}</strong>
        ${event.seriesId ? html`<span class="cal-mark">${icon('repeat', 'sm')}</span>` : nothing}
      </span>
      <span class="muted small cal-event-facts">
        <span>${eventWhen(event)}</span>
        <span class="cal-event-type"><i class="ev-dot"></i>${eventType(event.type)}</span>
      </span>
      ${event.notes ? html`<span class="cal-event-notes">${event.notes}</span>` : nothing}`,
  )
}
