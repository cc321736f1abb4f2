import { expect, it } from 'vitest'
import type { BookingRequest } from './records/booking.ts'
import type { CustomerRecord } from './records/customer.ts'
import { customerOfRequest, requestWithPhone } from './requests.ts'
import { records } from './store.ts'

const customer = (id: string, email: string | null, created_at: string) => ({ id, email, created_at }) as CustomerRecord
const request = (id: string, phone: string, status = 'Pending') => ({ id, phone, status }) as BookingRequest

it('finds who stands behind a number that nobody has yet', () => {
  records.bookings.take([
    request('old', '732.555.0181', 'Converted'),
    request('new', '(732) 555-0182'),
    request('far', '+47 91 23 45 67'),
  ])
  expect(requestWithPhone('+17325550182')?.id).toBe('new')
  expect(requestWithPhone('+4791234567')?.id).toBe('far')
  expect(requestWithPhone('+17325550181')).toBeUndefined()
  expect(requestWithPhone(undefined)).toBeUndefined()
})

it.each([
  [' SMITHS@example.com', 'bob'],
  ['smith@example.com', undefined],
  ['', undefined],
])('gives a request of %j to %s', (email, id) => {
  const couple = [
    customer('jane', 'smiths@example.com', '2026-02-01'),
    customer('bob', 'Smiths@example.com', '2026-01-01'),
  ]
  records.customers.take([...couple, customer('nobody', null, '2025-01-01'), customer('blank', '', '2025-01-01')])
  expect(customerOfRequest({ email } as BookingRequest)?.id).toBe(id)
})
