import { byCreation } from '../values/text.ts'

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
