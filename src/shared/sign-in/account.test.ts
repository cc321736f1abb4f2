/*
 * Addresses match whatever their letter case, but an empty or missing stored one matches nothing,
 * not even another empty one; 'constructor' checks that names inherited by every object aren't
 * taken for known statuses.
 */
import { expect, test } from 'vitest'
import { refusalOf, sameAddress } from './account.ts'

test.each([
  ['Anna@Example.com', 'anna@example.COM', true],
  ['anna@example.com', 'ann@example.com', false],
  ['', '', false],
  [null, 'anna@example.com', false],
])('%s and %s are one account: %s', (stored, typed, same) => {
  expect(sameAddress(stored, typed)).toBe(same)
})

test.each([
  ['approved', /^$/],
  [undefined, /^$/],
  ['pending', /under review/],
  ['suspended', /suspended/],
  ['constructor', /^This account is not active\.$/],
])('a business that is %s', (status, message) => {
  expect(refusalOf(status)).toMatch(message)
})
