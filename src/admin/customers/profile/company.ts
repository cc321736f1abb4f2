/*
 * Builds two cards about the people attached to a customer record, and at most one of them shows
 * for a given customer. A business gets its terms and its contacts; for other customers a card
 * appears once there is at least one contact. Both turn contacts into rows through `contactRow`,
 * which leaves out what a contact lacks.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { smsOn } from '../../../shared/business/backend.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { termsLabel } from '../../../shared/rules/customers/contacts.ts'
import { telHref } from '../../../shared/rules/jobs/job.ts'
import { formatPhoneUS, whyNotTexted } from '../../../shared/rules/values/phone.ts'
import { percentText } from '../../../shared/rules/values/typed-amount.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { linkButton } from './contact.ts'

/** Who booked for a person. */
export function householdCard({ customer_type, contacts }: CustomerRecord): TemplateResult | typeof nothing {
  // An empty contact list hides this card, whereas `companyCard` stays and says there are none
  // yet.
  if (customer_type === 'business' || !contacts.length) return nothing
  // `is_main` is overwritten with false in a copy, so the Main badge stays off in this card
  // whatever the record says.
  return card(
    { title: 'Contacts', level: 3 },
    rows(contacts.map((contact) => contactRow({ ...contact, is_main: false }))),
  )
}

/** A company's terms and the people there. */
export function companyCard(customer: CustomerRecord): TemplateResult | typeof nothing {
  if (customer.customer_type !== 'business') return nothing
  const { ein, payment_terms, fleet_discount_percent, billing_address, contacts } = customer
  // Missing values stay in the list as falsy entries and are filtered out before joining. A
  // discount of 0 goes the same way, so no "0%" is printed.
  const details = [
    ein && `EIN ${ein}`,
    termsLabel(payment_terms),
    fleet_discount_percent && `Fleet discount ${percentText(fleet_discount_percent)}%`,
    billing_address && `Bill to ${billing_address}`,
  ]
  return card(
    { title: 'Company', level: 3, sub: details.filter(Boolean).join(' · ') },
    contacts.length ? rows(contacts.map(contactRow)) : html`<p class="muted">No contacts yet. Add them with Edit.</p>`,
  )
}

function contactRow(contact: CustomerRecord['contacts'][number]): TemplateResult {
  const { name, role, phone, email, is_main, no_texts } = contact
  const call = telHref(phone)
  // The contact's own refusal wins and shows even without a phone. Otherwise a reason needs both a
  // phone and texting switched on; any falsy result drops out of the joined line.
  const texts = no_texts ? 'No texts' : phone && smsOn() && whyNotTexted(phone)
  const about = [role, formatPhoneUS(phone), email, texts]
  return row({
    title: html`${name} ${is_main ? badge('Main', 'accent') : nothing}`,
    sub: html`<span class="pf-line">${about.filter(Boolean).join(' · ')}</span>`,
    actions: html`${call ? linkButton(call, 'phone', `Call ${name}`) : nothing}
    ${email ? linkButton(`mailto:${email}`, 'mail', `Email ${name}`) : nothing}`,
  })
}
