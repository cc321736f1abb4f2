import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { RowChange } from '../../shared/platform/database.ts'
import {
  type BookKind,
  bookColumns,
  changedEntry,
  distinct,
  type Entry,
  entriesOf,
  LABELS,
} from '../../shared/rules/customers/address-book.ts'
import { nameParts } from '../../shared/rules/customers/name-parts.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { formatPhoneUS } from '../../shared/rules/values/phone.ts'
import { type ContactsForm, cleanContacts, contactsForm } from './contact-list.ts'
import { EntryIds } from './entry-ids.ts'

/** A customer while somebody fills in or changes their form. */

export interface EntryRow {
  id: string
  /** As the customer has it; a new row has none. */
  stored?: Entry
  label: string
  text: string
  /** What the map service knows of the address; it ends with the first letter that is typed. */
  picked: Pick<Entry, 'place_id' | 'lat' | 'lng'> | null
}

export interface CustomerForm extends Record<BookKind, EntryRow[]>, ContactsForm {
  type: 'person' | 'business'
  first: string
  last: string
  business: string
  ein: string
  terms: NonNullable<CustomerRecord['payment_terms']> | ''
  billing: string
  /** Percent; null for none, NaN while it can't be read. */
  fleet: number | null
}

export const KINDS = ['address', 'phone', 'email'] as const

/** How an edit of the form is followed. */
export const EDIT = { columns: columnsOf, lines: [...KINDS, 'contacts'] } as const

export const newEntry = (kind: BookKind, id: string = newId()): EntryRow => ({
  id,
  label: LABELS[kind][0],
  text: '',
  picked: null,
})

export const entryOf = (kind: BookKind, { stored, label, text, picked }: EntryRow): Entry =>
  changedEntry(kind, stored ?? { text: '', label: '' }, { label, text, ...picked })

export function formOf(customer?: CustomerRecord, ids = new EntryIds()): CustomerForm {
  const name = (customer?.full_name || customer?.business_name || '').trim()
  const isBusiness = customer?.customer_type === 'business'
  const rowsOf = (kind: BookKind): EntryRow[] => {
    const entries = customer ? distinct(kind, entriesOf(kind, customer)) : []
    const texts = entries.map(({ text }) => text)
    const known = ids.of(kind, texts)
    const rows = entries.map((stored, at) => ({
      ...newEntry(kind, known[at]),
      stored,
      label: stored.label,
      text: kind === 'phone' ? formatPhoneUS(stored.text) : stored.text,
    }))
    return rows.length ? rows : [newEntry(kind, `first-${kind}`)]
  }
  return {
    type: isBusiness ? 'business' : 'person',
    ...(isBusiness ? { first: '', last: '' } : nameParts({ ...customer, full_name: name })),
    business: isBusiness ? customer.business_name?.trim() || name : '',
    ein: customer?.ein ?? '',
    terms: customer?.payment_terms ?? '',
    billing: customer?.billing_address ?? '',
    fleet: customer?.fleet_discount_percent ?? null,
    address: rowsOf('address'),
    phone: rowsOf('phone'),
    email: rowsOf('email'),
    ...contactsForm(customer?.contacts),
  }
}

export const fullName = ({ type, first, last, business }: CustomerForm) =>
  type === 'business' ? business.trim() : [first.trim(), last.trim()].filter(Boolean).join(' ')

export const firstText = (form: CustomerForm, kind: BookKind) =>
  form[kind].map(({ text }) => text.trim()).find(Boolean) ?? ''

/**
 * The customer's columns and contacts. A person's form says nothing of a company: one that was a company before keeps its
 * details for the way back.
 */
export function columnsOf(form: CustomerForm) {
  const isBusiness = form.type === 'business'
  const name = fullName(form)
  const book = (kind: BookKind) => {
    const entries = form[kind].map((row) => entryOf(kind, row))
    return bookColumns(kind, entries) as RowChange<'customers'>
  }
  return {
    customer_type: form.type,
    full_name: name,
    business_name: isBusiness ? name : null,
    last_name: isBusiness ? null : form.last.trim() || null,
    ...(isBusiness && companyColumns(form)),
    ...((isBusiness || hadContacts(form)) && { contacts: cleanContacts(form) }),
    ...book('address'),
    ...book('phone'),
    ...book('email'),
  }
}

/** A person has some once somebody else booked for them. */
export const hadContacts = ({ mainId }: CustomerForm) => mainId !== ''

const companyColumns = ({ ein, terms, billing, fleet }: CustomerForm) => ({
  ein: ein.trim() || null,
  payment_terms: terms || null,
  billing_address: billing.trim() || null,
  fleet_discount_percent: fleet,
})

interface KnownCustomer {
  id: string
  email: string | null
}

/**
 * Whether the first mail address is another customer's. Two customers may share one that was stored so; it is asked only
 * when the address is new here.
 */
export function isEmailTaken(
  form: CustomerForm,
  opened: KnownCustomer | undefined,
  customers: readonly KnownCustomer[],
) {
  const email = firstText(form, 'email')
  if (!email || email === opened?.email?.trim()) return false
  // Addresses that differ in case are two customers, but nobody is turned into a second one by editing.
  const same = (other: string | null) => (opened ? other?.toLowerCase() === email.toLowerCase() : other === email)
  return customers.some((other) => other.id !== opened?.id && same(other.email))
}
