/*
 * Checks both lookups of requests.ts against the shared store: the pending request behind a phone
 * number, and the customer behind a request. Each test fills the store's records first, since the
 * lookups read from there.
 */
import { expect, it } from 'vitest'
import type { BookingRequest } from './records/booking.ts'
import type { CustomerRecord } from './records/customer.ts'
import { customerOfRequest, requestWithPhone } from './requests.ts'
import { records } from './store.ts'

/**
 * Sets only the fields that these lookups need, hence the cast.
 */
const customer = (id: string, email: string | null, created_at: string, phone = '') =>
  ({ id, full_name: `${id} Smith`, email, created_at, phone, phones: [] }) as unknown as CustomerRecord
const request = (id: string, phone: string, status = 'Pending') => ({ id, phone, status }) as BookingRequest

it('finds who stands behind a number that nobody has yet', () => {
  records.bookings.take([
    request('old', '732.555.0181', 'Converted'),
    request('new', '(732) 555-0182'),
    request('far', '+47 91 23 45 67'),
  ])
  // The argument is compared as it stands, so it has to be in the form that phoneKey gives; only
  // the request's own number is converted.
  expect(requestWithPhone('+17325550182')?.id).toBe('new')
  expect(requestWithPhone('+4791234567')?.id).toBe('far')
  expect(requestWithPhone('+17325550181')).toBeUndefined()
  expect(requestWithPhone(undefined)).toBeUndefined()
})

// Jane and Bob share a mail address. With Bob's number but Jane's name, the name wins; "J. Smith"
// with Jane's number gives Jane. Where neither name nor number decides, as for Kim, it is Bob, the
// customer created first. An address that nobody has gives no one, even when the name fits.
it.each([
  ['', ' SMITHS@example.com', '', 'bob'],
  ['Jané smith', 'smiths@example.com', '732 555 0101', 'jane'],
  ['J. Smith', 'smiths@example.com', '732 555 0102', 'jane'],
  ['Smith, Jane A.', 'smiths@example.com', '732 555 0103', 'jane'],
  ['Kim Smith', 'smiths@example.com', '732 555 0103', 'bob'],
  ['Jane Smith', 'smith@example.com', '', undefined],
  ['Jane Smith', '', '', undefined],
])('gives a request of %j at %j with the number %j to %s', (fullName, email, phone, id) => {
  const couple = [
    customer('jane', 'smiths@example.com', '2026-02-01', '(732) 555-0102'),
    customer('bob', 'Smiths@example.com', '2026-01-01', '(732) 555-0101'),
  ]
  // Both extra customers are older than the couple and have no address: an empty address in a
  // request must not match them.
  records.customers.take([...couple, customer('nobody', null, '2025-01-01'), customer('blank', '', '2025-01-01')])
  expect(customerOfRequest({ fullName, email, phone } as BookingRequest)?.id).toBe(id)
})
