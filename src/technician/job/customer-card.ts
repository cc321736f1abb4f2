/*
 * Draws the card that tells whom to reach, where to go and which vehicle the job is about.
 * Contact, phone and drop-off get a row only when there is something to show, while address and
 * vehicle always have one, with a dash when empty.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { jobContactRow, jobPhone, jobPlace, jobPlaceText, whyNoJobTexts } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { telHref } from '../../shared/rules/jobs/job.ts'
import { mapsUrl } from '../../shared/rules/jobs/place.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import { joined } from '../../shared/rules/values/text.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { dropoffText } from './dropoff-text.ts'

/** Whom to reach, where to go, and which vehicle it is about. */
export function customerCard(job: JobRecord): TemplateResult {
  const contact = jobContactRow(job)
  const phone = jobPhone(job)
  // The place decides both the label and the link. An empty map link becomes undefined, so the
  // address is then plain text.
  const place = jobPlace(job)
  return card(
    { title: 'Customer' },
    rows([
      contact && fact('dj-contact-line', 'Contact', [contact.name, contact.role].filter(Boolean).join(' · ')),
      phone &&
        row({
          id: 'dj-phone-line',
          label: 'Phone',
          title: formatPhoneUS(phone),
          sub: whyNoJobTexts(job) ?? undefined,
          href: telHref(phone) ?? undefined,
        }),
      row({
        id: 'dj-address-line',
        label: place.kind === 'shop' ? 'Shop' : 'Address',
        title: jobPlaceText(job) || '—',
        href: mapsUrl(place) || undefined,
        newTab: true,
      }),
      fact('dj-dropoff-line', 'Drop-off', dropoffText(job)),
      row({ id: 'dj-vehicle-full', label: 'Vehicle', title: vehicles(job) }),
    ]),
  )
}

/**
 * An empty title means no row. A contact with neither name nor role joins to an empty string and
 * disappears this way.
 */
const fact = (id: string, label: string, title: string) => (title ? row({ id, label, title }) : nothing)

function vehicles(job: JobRecord): TemplateResult[] {
  // The two lists are matched by position, so they must keep the same order. With two names and
  // one row, the second name simply has no colour.
  const { vehicleNames, vehicleRows } = job
  if (!vehicleNames.length) return [html`—`]
  return vehicleNames.map(
    (name, at) => html`<span class="dj-each">${joined([name, vehicleRows[at]?.color], ' — ')}</span>`,
  )
}
