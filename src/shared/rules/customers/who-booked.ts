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
    customers[0]
  )
}
