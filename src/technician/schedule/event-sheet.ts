/*
 * Shows one event in a sheet that can only be read. `openEvent` finds the event, opens the sheet
 * and has it redrawn at each change of the store until it is closed. Each redraw runs `facts`
 * again, which looks up people and customer anew, so names that arrive later still appear.
 */
import './event-sheet.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { employeeFullName } from '../../shared/business/records/employee.ts'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import { findCustomer, findEmployee, onChange, records } from '../../shared/business/store.ts'
import { typeSlug } from '../../shared/rules/calendar/event-types.ts'
import { smsHref, telHref } from '../../shared/rules/jobs/job.ts'
import { mapsUrl } from '../../shared/rules/jobs/place.ts'
import { vehicleNamer } from '../../shared/rules/vehicles/told-apart.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { formatLongDate } from '../format.ts'
import { eventKind } from './cards.ts'
import { eventDatesText, eventTimeText } from './event-text.ts'

/** An event to read: only the office changes them. */
export function openEvent(id: string): void {
  const event = records.events.get(id)
  // An id that the store doesn't have opens nothing.
  if (!event) return
  const sheet = TovrenaEditSheet.open({
    title: event.title || event.type,
    className: 'ev-sheet',
    isDirty: () => false,
    body: () => facts(event),
    onClose: () => stop(),
  })
  // `onClose` above reads `stop` only when it runs, so the sheet must not close before this line
  // has set it.
  const stop = onChange(() => sheet.redraw())
  sheet.setFooterHidden(true)
}

function facts(event: CalendarEvent): TemplateResult {
  const { employee_ids, tags } = event.row
  // An id without an employee drops out of the list. Where nobody is named, the row below says
  // "Whole team".
  const people = employee_ids.flatMap((id) => findEmployee(id) ?? []).map(employeeFullName)
  return rows([
    fact('Type', html`<span class="ev-t-${typeSlug(event.type)} sc-fact">${eventKind(event)}</span>`),
    fact(
      'When',
      html`${eventDatesText(event, formatLongDate)}<br />${eventTimeText(event)}${event.seriesId ? html`<br />Repeats` : nothing}`,
    ),
    event.type === 'Consultation' ? customer(event) : nothing,
    fact('Assigned', people.join(', ') || 'Whole team'),
    tags?.length ? fact('Tags', tags.join(', ')) : nothing,
    event.notes ? fact('Notes', html`<span class="ev-notes">${event.notes}</span>`) : nothing,
  ])
}

const fact = (label: string, title: unknown) => row({ label, title })

/**
 * Gives nothing for an unknown customer; an unknown vehicle costs only its own row.
 */
function customer({ row: { customer_id, vehicle_id } }: CalendarEvent): TemplateResult | typeof nothing {
  const who = findCustomer(customer_id)
  if (!who) return nothing
  const vehicle = who.vehicles.find(({ id }) => id === vehicle_id)
  const map = mapsUrl({ kind: 'field', name: null, address: who.address ?? '' })
  const links = [link('Call', telHref(who.phone)), link('Text', smsHref(who.phone)), link('Map', map)]
  // Missing parts are dropped before the line breaks are set, so the first line that is left never
  // has a break before it.
  const lines = [who.full_name || 'Customer', who.phone, who.address].filter(Boolean)
  return html`${fact(
    'Customer',
    lines.map((line, at) => html`${at ? html`<br />` : nothing}${line}`),
  )}
    ${links.some((each) => each !== nothing) ? html`<div class="ev-links">${links}</div>` : nothing}
    ${vehicle ? fact('Vehicle', [vehicleNamer(who.vehicles)(vehicle), vehicle.color && `(${vehicle.color})`].filter(Boolean).join(' ')) : nothing}`
}

/**
 * Only web addresses open a new tab. For others, such as `tel:`, `nothing` leaves the `target`
 * attribute out.
 */
const link = (label: string, href: string | null) =>
  href
    ? html`<a class="btn" href=${href} target=${href.startsWith('http') ? '_blank' : nothing} rel="noopener">${label}</a>`
    : nothing
