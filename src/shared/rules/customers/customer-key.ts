import { displayPhone } from '../messages/sms.ts'
import { byCreation, digits } from '../values/text.ts'

type Text = string | null | undefined

/**
 * The text by which other programs name a customer: the e-mail exactly as stored, else the database id. Here customers
 * are known by their id alone, because several may share a mail address.
 */
export type CustomerKey = string

const ID = 'id:'

const keyOf = (email: Text, id: Text): CustomerKey => email || (id ? ID + id : '')

export const jobKey = (job: { customerId?: Text; customer?: { email?: Text } | null }) =>
  keyOf(job.customer?.email, job.customerId)

export const rowKey = (row: { id?: Text; email?: Text }) => keyOf(row.email, row.id)

/** Of several customers with one mail address the oldest. */
export function customerIdForKey(
  key: Text,
  customers: readonly { id: string; email?: Text; created_at: string }[],
): string | null {
  if (key?.startsWith(ID)) return key.slice(ID.length)
  const found = key ? customers.filter(({ email }) => email === key) : []
  return found.sort(byCreation)[0]?.id ?? null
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
  const region = [address.state, address.zip].filter(Boolean).join(' ')
  return [address.street, address.city, region].filter(Boolean).join(', ')
}
