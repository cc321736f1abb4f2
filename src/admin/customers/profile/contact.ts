/*
 * Draws the customer info card: name, phones, emails, addresses and the preference switches, with
 * a button to edit. Phones, emails and addresses come from the customer record as entries of text
 * and label, and a small row builder handles each kind. Calls and mails are plain links the device
 * handles. The text link of the first phone may instead close the profile and open the message
 * center, which is why the phone rows need the whole profile and not just the entry.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { smsOn } from '../../../shared/business/backend.ts'
import { customerName } from '../../../shared/business/customers.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { CustomerRecord } from '../../../shared/business/records/customer.ts'
import { screens } from '../../../shared/business/screens.ts'
import { defaultAddress, type Entry, entriesOf } from '../../../shared/rules/customers/address-book.ts'
import { smsHref, telHref } from '../../../shared/rules/jobs/job.ts'
import { mapsUrl } from '../../../shared/rules/jobs/place.ts'
import { formatPhoneUS, whyNotTexted } from '../../../shared/rules/values/phone.ts'
import { copyButton } from '../../../shared/ui/layers/copy-button.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { mailAddress } from '../../../shared/ui/lists/mail-address.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { type IconName, icon } from '../../../shared/ui/page/icons.ts'
import type { Profile } from './state.ts'
import { switches } from './switches.ts'

/** How to reach the customer, and what they want to hear. */
export function contactCard(profile: Profile): TemplateResult {
  // The first phone counts as the main one, so the order given by `entriesOf` matters. With no
  // phones a row with a dash stands in, while missing emails or addresses simply add no row. An
  // address is marked as default when there are at least two, since a single one needs no telling
  // apart.
  const { customer } = profile
  const phones = entriesOf('phone', customer)
  const addresses = entriesOf('address', customer)
  // A business's name takes a line of its own.
  const isBusiness = customer.customer_type === 'business'
  const actions = html`${isBusiness ? nothing : badge('Person')} ${editButton(customer.id)}`
  return card(
    { title: 'Customer info', level: 3, sub: isBusiness && badge(businessText(customer)), actions },
    rows([
      row({ label: 'Name', title: customerName(customer) }),
      phones.length
        ? phones.map((entry, at) => phoneRow(profile, entry, at === 0))
        : row({ label: 'Phone', title: '—' }),
      entriesOf('email', customer).map(emailRow),
      addresses.map((entry) => addressRow(entry, addresses.length > 1 && entry === defaultAddress(addresses))),
      switches(customer),
    ]),
  )
}

/**
 * Without a business name the filter leaves plain "Business", with no trailing separator.
 */
const businessText = ({ business_name }: CustomerRecord) => ['Business', business_name].filter(Boolean).join(' · ')

/**
 * Needs both a registered edit screen and the right to update customers; lacking either, the card
 * has no button.
 */
function editButton(id: string): TemplateResult | typeof nothing {
  const { openEditCustomer } = screens
  // The screen is held in a local constant, so the click handler calls the very function that was
  // checked here.
  if (!openEditCustomer || !canDo('customers', 'update')) return nothing
  return html`<button type="button" class="btn btn-text" aria-label="Edit customer" @click=${() => openEditCustomer(id)}>
    Edit
  </button>`
}

function phoneRow(profile: Profile, { text, label }: Entry, isMain: boolean): TemplateResult {
  // This goes into the accessible names of the buttons. The first phone reads "Call customer";
  // further ones carry their number, so that a screen reader can tell them apart.
  const whom = isMain ? 'customer' : formatPhoneUS(text)
  const call = telHref(text)
  // Without a call link there are no actions at all, neither call nor text. The click handler goes
  // to the first phone alone; the text links of the others go straight to the device.
  return row({
    label: label || 'Phone',
    title: formatPhoneUS(text),
    sub: (smsOn() && whyNotTexted(text)) || undefined,
    actions:
      call &&
      html`${linkButton(call, 'phone', `Call ${whom}`)}
      ${linkButton(smsHref(text)!, 'message', `Text ${whom}`, isMain ? (event) => openThread(event, profile) : undefined)}`,
  })
}

/** Texts go through the business's own number where there is one; else the device's app writes them. */
function openThread(event: Event, { customer, leave }: Profile): void {
  const { openMessageCenter } = screens
  // Leaving before `preventDefault` keeps the link's own behavior, so the device opens its
  // messaging app. This happens when texting is off, no message center is registered or the person
  // may not view messages.
  if (!smsOn() || !openMessageCenter || !canDo('messages', 'view')) return
  event.preventDefault()
  // `leave` closes the profile first, then the message center opens for the same customer.
  leave(() => openMessageCenter(customer.id))
}

/**
 * `at` is the index that `map` passes along: 0 gives "Email customer", later entries name their
 * address.
 */
const emailRow = ({ text, label }: Entry, at: number) =>
  row({
    label: label || 'Email',
    title: mailAddress(text),
    actions: html`${linkButton(`mailto:${text}`, 'mail', at ? `Email ${text}` : 'Email customer')} ${copyButton(text, 'email')}`,
  })

/**
 * With no label and the default mark, the label reads "Address · Default".
 */
const addressRow = ({ text, label }: Entry, isDefault: boolean) =>
  row({
    label: `${label || 'Address'}${isDefault ? ' · Default' : ''}`,
    title: text,
    actions: html`<a
        class="btn btn-icon"
        href=${mapsUrl({ kind: 'field', name: null, address: text })}
        target="_blank"
        rel="noopener"
        aria-label="Open in Maps"
        >${icon('nav')}</a
      >
      ${copyButton(text, 'address')}`,
  })

/**
 * `name` is the accessible name, needed because the link shows just an icon. Without `onClick` the
 * link simply follows its `href`.
 */
export const linkButton = (href: string, sign: IconName, name: string, onClick?: (event: Event) => void) =>
  html`<a class="btn btn-icon" href=${href} aria-label=${name} @click=${onClick}>${icon(sign)}</a>`
