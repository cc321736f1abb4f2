/*
 * Follows a gift card through its rules: reading and printing its code, naming its status on a
 * given day, checking an amount to buy, and sharing a deposit between gift card and payment card.
 * Purchase amounts are in dollars, the deposit split in cents.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaGift from './gift.ts'

it.each([
  [' abcd-efgh 2345', 'ABCDEFGH2345', 'ABCD-EFGH-2345'],
  ['ABCDEFGH234', '', ''],
  ['ABCDEFGH23456', '', ''],
  ['ABCDEFGH2340', '', ''],
  ['IBCDEFGH2345', '', ''],
  [null, '', ''],
])('code %o is stored as %o and printed as %o', (typed, stored, printed) => {
  expect(TovrenaGift.normalizeCode(typed)).toBe(stored)
  expect(TovrenaGift.formatCode(stored)).toBe(printed)
})

// Void wins over an empty balance, and that over expiry. A card still works on its last day, and a
// timestamp is compared by its first ten characters.
it.each([
  ['Void', { voided_at: '2026-01-01', balance: 50, initial_amount: 50 }],
  ['Used', { balance: 0, initial_amount: 50, expires_at: '2020-01-01' }],
  ['Expired', { balance: 50, initial_amount: 50, expires_at: '2026-06-14T00:00:00Z' }],
  ['Unused', { balance: '50.00', initial_amount: '50.00', expires_at: '2026-06-15' }],
  ['Unused', { balance: 60, initial_amount: 50, expires_at: null }],
  ['Partially used', { balance: '9.50', initial_amount: '50.00' }],
])('%s: %o', (status, card) => expect(TovrenaGift.status(card, '2026-06-15')).toBe(status))

describe('amounts', () => {
  const fixed = { fixed_amounts: [50, 100, 200], allow_custom: false }
  const custom = { ...fixed, allow_custom: true, min_amount: 25, max_amount: '500' }
  // Whole cents are checked before the fixed amounts; otherwise 100.004 would pass as 100, which
  // it misses by less than half a cent.
  it.each([
    [fixed, 100, null],
    [fixed, 75, 'Choose one of the amounts'],
    [fixed, 100.5, 'Choose one of the amounts'],
    [fixed, 100.004, 'Use dollars and cents only'],
    [fixed, 'ten', 'Enter an amount'],
    [fixed, -5, 'Enter an amount'],
    [custom, 75.29, null],
    [custom, 10, 'Minimum is $25.00'],
    [custom, 600, 'Maximum is $500.00'],
    [{ ...custom, max_amount: null }, 600, null],
  ])('%o with %o: %o', (product, amount, error) =>
    expect(TovrenaGift.validateAmount(product, amount)).toEqual(error === null ? { ok: true } : { ok: false, error }),
  )
})

// With 4950 on the gift card, 50 cents would be left, below the smallest charge of 100, so the
// gift card gives only 4900.
it.each([
  [5000, 2000, 2000, 3000],
  [5000, 4950, 4900, 100],
  [5000, 8000, 5000, 0],
  [5000, 0, 0, 5000],
  [5000, -300, 0, 5000],
  [80, 50, 0, 80],
])('a deposit of %i with %i on the card splits into %i and %i', (deposit, balance, giftCents, cardCents) =>
  expect(TovrenaGift.splitDeposit(deposit, balance)).toEqual({ giftCents, cardCents }),
)
