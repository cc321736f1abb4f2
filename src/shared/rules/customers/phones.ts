import { phoneKey } from '../values/phone.ts'
import { listOf } from '../values/stored.ts'
import { type BookRow, entriesOf } from './address-book.ts'

/**
 * Who has which phone number now. The database decides it, too: `app.phones_of` and `app.who_has` in
 * backend/schema/procedures/customer-phones.sql. Numbers are compared and answered as `phoneKey` writes them.
 */

export interface PhoneOwner extends Pick<BookRow, 'phone' | 'phones'> {
  /** The people of a company. */
  contacts?: readonly { phone?: string | null }[]
}

/** All numbers that reach somebody there, a line for each, as they were typed: what a customer is searched by. */
export function phoneLines(customer: PhoneOwner): string {
  const { phone, phones, contacts = [] } = customer
  // Thousands are looked through at once, and most have one number.
  const isOnly = phone?.trim() && listOf(phones).length < 2
  const own = isOnly ? [phone] : entriesOf('phone', customer).map(({ text }) => text)
  return [...own, ...contacts.map((contact) => contact.phone)].join('\n')
}

/** The customer's own numbers, the main one first. */
export const phonesOf = (customer: PhoneOwner): string[] => [
  ...new Set(entriesOf('phone', customer).flatMap(({ text }) => phoneKey(text) ?? [])),
]

/** Whether it is a number of the customer, or of a contact of theirs. */
export function hasPhone(customer: PhoneOwner, phone: unknown): boolean {
  const number = phoneKey(phone)
  if (!number) return false
  return (
    phonesOf(customer).includes(number) || (customer.contacts ?? []).some((each) => phoneKey(each.phone) === number)
  )
}

/**
 * The number that the next text in a customer's conversation goes to. Who wrote last gets the answer, as long as the number
 * is still one of the customer's: it may be somebody else's by now. Null without any number.
 */
export function answeredPhone(customer: PhoneOwner, lastWriter: string | null | undefined): string | null {
  return hasPhone(customer, lastWriter) ? phoneKey(lastWriter) : phoneKey(customer.phone)
}
