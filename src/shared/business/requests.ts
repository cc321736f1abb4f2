import { whoBooked } from '../rules/customers/who-booked.ts'
import { phoneKey } from '../rules/values/phone.ts'
import { compareText } from '../rules/values/text.ts'
import type { BookingRequest } from './records/booking.ts'
import type { CustomerRecord } from './records/customer.ts'
import { CUSTOMERS, pendingBookings } from './store.ts'

/** Who stands behind a request from the booking page, as long as it is no job. */

/** The customer who will get its job: with its mail address, as the conversion finds them. */
export function customerOfRequest({ fullName, phone, email }: BookingRequest): CustomerRecord | undefined {
  const address = email.trim().toLowerCase()
  const same = CUSTOMERS.filter((customer) => address && customer.email?.toLowerCase() === address)
  same.sort((a, b) => compareText(a.created_at, b.created_at))
  return whoBooked({ name: fullName, phone }, same)
}

/** The newest request that names this number. */
export const requestWithPhone = (phone: string | null | undefined): BookingRequest | undefined =>
  phone ? pendingBookings().find((request) => phoneKey(request.phone) === phone) : undefined
