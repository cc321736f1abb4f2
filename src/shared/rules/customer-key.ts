import { displayPhone } from './sms.ts'
import { digits } from './text.ts'

/**
 * The one text that names a customer in the console: the e-mail exactly as stored, else the database id, else a
 * temporary key until the database answers. The empty text is no key.
 */
export type CustomerKey = string

type Text = string | null | undefined

export interface KeyedCustomer {
  email?: Text
  supabaseId?: Text
  tmpKey?: Text
}

export interface KeyedJob {
  customerId?: Text
  customer?: { email?: Text } | null
}

export interface KeyedRow {
  id?: Text
  email?: Text
}

const ID = 'id:'

function keyOf(email: Text, id: Text, temporary?: Text): CustomerKey {
  return email || (id ? ID + id : temporary || '')
}

export function custKey(customer: KeyedCustomer): CustomerKey {
  return keyOf(customer.email, customer.supabaseId, customer.tmpKey)
}

export function jobKey(job: KeyedJob): CustomerKey {
  return keyOf(job.customer?.email, job.customerId)
}

export function rowKey(row: KeyedRow): CustomerKey {
  return keyOf(row.email, row.id)
}

export interface CustomerSources {
  /** Customers rows by their key. */
  rows: ReadonlyMap<CustomerKey, KeyedRow>
  jobs: readonly KeyedJob[]
  customers: readonly KeyedCustomer[]
}

export function customerIdForKey(key: Text, sources: CustomerSources): string | null {
  if (!key) return null
  if (key.startsWith(ID)) return key.slice(ID.length)
  return (
    sources.rows.get(key)?.id ||
    sources.jobs.find((job) => job.customerId && jobKey(job) === key)?.customerId ||
    sources.customers.find((customer) => customer.supabaseId && custKey(customer) === key)?.supabaseId ||
    null
  )
}

/** For comparing numbers: with or without this country's code they are the same. */
export const phoneDigits = (phone: Text) => digits(phone).replace(/^1(?=\d{10}$)/, '')

/** "(555) 010-0199" for a number of this country; foreign numbers and extensions stay as they were typed. */
export function formatPhoneUS(phone: Text): string {
  const text = (phone ?? '').trim()
  const foreign = /^\+(?!1)/.test(text)
  const number = phoneDigits(text)
  return foreign || number.length !== 10 || /\p{L}/u.test(text) ? text : displayPhone(number)
}

export interface AddressParts {
  street?: Text
  city?: Text
  state?: Text
  zip?: Text
}

export function formatAddressLine(address: AddressParts): string {
  return [address.street, address.city, address.state, address.zip].filter(Boolean).join(', ')
}
