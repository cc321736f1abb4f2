import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { NewRow, RowChange } from '../../shared/platform/database.ts'
import {
  type BookKind,
  changedBook,
  changesIn,
  type Entry,
  entriesOf,
  LABELS,
} from '../../shared/rules/address-book.ts'
import { round2 } from '../../shared/rules/cents.ts'
import { formatPhoneUS } from '../../shared/rules/customer-key.ts'
import { type Contact, keepOneMain } from './contact-list.ts'

/** A customer while somebody fills in or changes their form. */

export interface EntryRow {
  id: string
  /** The stored text; a new row has none. */
  was?: string
  label: string
  /** A label from elsewhere stays a choice beside the usual ones. */
  labels: readonly string[]
  text: string
  /** What the map service knows of the address; it ends with the first letter that is typed. */
  place: Pick<Entry, 'place_id' | 'lat' | 'lng'> | null
}

export interface CustomerForm {
  type: 'person' | 'business'
  first: string
  last: string
  business: string
  ein: string
  terms: string
  billing: string
  /** Percent; null for none, NaN while it can't be read. */
  fleet: number | null
  entries: Record<BookKind, EntryRow[]>
  contacts: Contact[]
}

export const KINDS = ['address', 'phone', 'email'] as const

export const newEntry = (kind: BookKind, label: string = LABELS[kind][0]): EntryRow => ({
  id: crypto.randomUUID(),
  label,
  labels: [...new Set([...LABELS[kind], label])],
  text: '',
  place: null,
})

export function formOf(customer?: CustomerRecord): CustomerForm {
  const name = (customer?.full_name || customer?.business_name || '').trim()
  const last = customer?.last_name?.trim() ?? ''
  const isBusiness = customer?.customer_type === 'business'
  const contacts = (customer?.contacts ?? []).map((contact) => ({ ...contact }))
  keepOneMain(contacts)
  return {
    type: isBusiness ? 'business' : 'person',
    // A name is never split by guessing.
    first: isBusiness ? '' : last && name.endsWith(last) ? name.slice(0, -last.length).trim() : name,
    last: isBusiness ? '' : last,
    business: isBusiness ? customer.business_name?.trim() || name : '',
    ein: customer?.ein ?? '',
    terms: customer?.payment_terms ?? '',
    billing: customer?.billing_address ?? '',
    fleet: customer?.fleet_discount_percent ?? null,
    entries: {
      address: rowsOf('address', customer),
      phone: rowsOf('phone', customer),
      email: rowsOf('email', customer),
    },
    contacts,
  }
}

function rowsOf(kind: BookKind, customer?: CustomerRecord): EntryRow[] {
  const rows = (customer ? entriesOf(kind, customer) : []).map(({ text, label, place_id, lat, lng }) => ({
    ...newEntry(kind, label || undefined),
    was: text,
    text: kind === 'phone' ? formatPhoneUS(text) : text,
    place: place_id ? { place_id, lat, lng } : null,
  }))
  return rows.length ? rows : [newEntry(kind)]
}

export const fullName = ({ type, first, last, business }: CustomerForm) =>
  type === 'business' ? business.trim() : [first.trim(), last.trim()].filter(Boolean).join(' ')

export const firstText = (form: CustomerForm, kind: BookKind) =>
  form.entries[kind].map(({ text }) => text.trim()).find(Boolean) ?? ''

function nameColumns(form: CustomerForm) {
  const isBusiness = form.type === 'business'
  const name = fullName(form)
  return {
    customer_type: form.type,
    full_name: name,
    business_name: isBusiness ? name : null,
    last_name: isBusiness ? null : form.last.trim() || null,
  }
}

const companyColumns = ({ ein, terms, billing, fleet }: CustomerForm) => ({
  ein: ein.trim() || null,
  payment_terms: terms || null,
  billing_address: billing.trim() || null,
  fleet_discount_percent: fleet === null ? null : Math.min(100, Math.max(0, round2(fleet))),
})

/** A person's row says nothing of a company: one that was a company before keeps its details for the way back. */
const columnsOf = (form: CustomerForm) => ({
  ...nameColumns(form),
  ...(form.type === 'business' && companyColumns(form)),
})

export function newColumns(form: CustomerForm): Omit<NewRow<'customers'>, 'id'> {
  const books = KINDS.map((kind) => changedBook(kind, {}, bookChanges(kind, [], form)))
  return Object.assign(columnsOf(form), ...books)
}

/**
 * What the form changed of the customer as it was opened, applied to the customer as it is now. Whatever else was changed
 * meanwhile stays.
 */
export function changedColumns(
  form: CustomerForm,
  opened: CustomerRecord,
  now: CustomerRecord,
): RowChange<'customers'> {
  const old = formOf(opened)
  const before: Record<string, unknown> = { ...nameColumns(old), ...companyColumns(old) }
  const changed = Object.entries(columnsOf(form)).filter(([key, value]) => value !== before[key])
  const books = KINDS.map((kind) => changedBook(kind, now, bookChanges(kind, entriesOf(kind, opened), form)))
  return Object.assign(Object.fromEntries(changed), ...books)
}

function bookChanges(kind: BookKind, opened: readonly Entry[], form: CustomerForm) {
  const rows = form.entries[kind].map(({ was, label, text, place }) => ({ was, label, text, ...place }))
  return changesIn(kind, opened, rows)
}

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
