/*
 * Checks the text key that names a customer and the way back from it to a database id.
 */
import { expect, it } from 'vitest'
import { customerIdForKey, jobKey, rowKey } from './customer-key.ts'

it('names a customer by e-mail as stored, else by id', () => {
  expect([
    rowKey({ id: '1', email: 'Jo@x.test' }),
    rowKey({ id: '1', email: '' }),
    jobKey({ customerId: '1', customer: { email: null } }),
    jobKey({ customer: null }),
  ]).toEqual(['Jo@x.test', 'id:1', 'id:1', ''])
})

// 'id:abc' yields its id without a lookup, and mail addresses are compared with their case.
it.each([
  ['', null],
  ['id:abc', 'abc'],
  ['jo@x.test', 'older'],
  ['Jo@x.test', null],
])('finds the database id behind %o', (key, id) => {
  // The newer one stands first, so list order alone would give the wrong answer.
  const customers = [
    { id: 'newer', email: 'jo@x.test', created_at: '2026-02-01' },
    { id: 'older', email: 'jo@x.test', created_at: '2026-01-01' },
    { id: 'other', email: null, created_at: '2025-01-01' },
  ]
  expect(customerIdForKey(key, customers)).toBe(id)
})
