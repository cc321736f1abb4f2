import { phoneKey } from '../values/phone.ts'
import { fold } from '../values/text.ts'
import { type PhoneOwner, phonesOf } from './phones.ts'

type Text = string | null | undefined

interface KnownCustomer extends PhoneOwner {
  full_name?: Text
}

/**
 * Which of the customers with its mail address, the oldest first, a request is from. Couples share one: who books is the one
 * with that name, else with that number, else the first. Who gives another address, or none, becomes a new customer:
 * `customerOf` in src/admin/bookings/convert-booking.ts.
 */
export function whoBooked<Customer extends KnownCustomer>(
  { name, phone }: { name: Text; phone: Text },
  customers: readonly Customer[],
): Customer | undefined {
  const number = phoneKey(phone)
  return (
    customers.find((customer) => fold(customer.full_name) === fold(name)) ??
    customers.find((customer) => number && phonesOf(customer).includes(number)) ??
    customers.find((customer) => isSamePerson(customer.full_name, name)) ??
    customers[0]
  )
}

const wordsOf = (name: Text) =>
  fold(name)
    .replace(/['’]/g, '')
    .split(/[\s.,&/]+/)
    .filter(Boolean)

/**
 * People write their name in many ways. Decided in the database, too: `app.same_person` in
 * backend/schema/procedures/who-booked.sql.
 */
function isSamePerson(name: Text, other: Text): boolean {
  const [one, two] = [wordsOf(name), wordsOf(other)]
  const isPart = (words: string[], all: string[]) => words.length > 0 && words.every((word) => all.includes(word))
  return isPart(one, two) || isPart(two, one)
}
