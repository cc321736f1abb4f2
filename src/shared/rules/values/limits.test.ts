/*
 * Checks which typed numbers and amounts the limits let through, and which message the others get.
 * The typed text passes through the number formats of `locale.ts`, which are shared by the whole
 * module, so they are set back after each test.
 */
import { afterEach, expect, it } from 'vitest'
import { rateProblem } from '../money/tax.ts'
import { payFault } from '../pay/pay-field.ts'
import { CANCEL_HOURS, DAYS_AHEAD } from '../settings/prefs-booking.ts'
import { priceProblem, shareProblem, typedWhole, wholeProblem } from './limits.ts'
import { set } from './locale.ts'
import { typedCents, typedPercent } from './typed-amount.ts'

afterEach(() => set())

// Only the empty field differs between the last two columns. '1e1' is refused although `Number`
// would read it as 10, which is within the limits.
it.each([
  ['4', 4, 4],
  [' 007 ', 7, 7],
  ['', Number.NaN, null],
  ['0', Number.NaN, Number.NaN],
  ['20', 20, 20],
  ['21', Number.NaN, Number.NaN],
  ['4.6', Number.NaN, Number.NaN],
  ['-5', Number.NaN, Number.NaN],
  ['1e1', Number.NaN, Number.NaN],
  ['4 vans', Number.NaN, Number.NaN],
])('takes %j as %j, and as %j where the field may be empty', (typed, needed, optional) => {
  const limits = { least: 1, most: 20 }
  expect(typedWhole(typed, limits)).toBe(needed)
  expect(typedWhole(typed, { ...limits, empty: null })).toBe(optional)
  expect(wholeProblem(typed, limits)).toBe(Number.isNaN(needed) ? 'Enter a whole number from 1 to 20.' : '')
})

it.each([
  [{}, '8,760', '8.760'],
  [{ thousands: '.', decimal: ',' } as const, '8.760', '8,760'],
])('takes a whole number as its message writes it in %j', (formats, written, other) => {
  set(formats)
  expect(wholeProblem('8761', CANCEL_HOURS)).toBe(`Enter a whole number of hours from 0 to ${written}.`)
  // A person may copy the number out of the message, so the highest value has to be readable in
  // the form the message gives it.
  expect(typedWhole(written, CANCEL_HOURS)).toBe(8760)
  expect(typedWhole(other, CANCEL_HOURS)).toBe(Number.NaN)
  // Refused under both formats, whether the comma groups thousands or marks decimals; its digits
  // alone would make 10, which is in range.
  expect(wholeProblem('1,0', DAYS_AHEAD)).toBe('Enter a whole number of days from 0 to 60.')
})

it('lets no amount pass that the form would have to change', () => {
  const taken = (amounts: (number | null)[], problem: (amount: number | null) => string) =>
    amounts.filter((amount) => !problem(amount))
  // Prices are in cents: 100_000_00 is the highest price of $100,000, and one cent more is
  // refused. Null passes, since leaving a price out is for the form to judge.
  expect(taken([null, 0, 100_000_00, 100_000_01, -1, Number.NaN], priceProblem)).toEqual([null, 0, 100_000_00])
  expect(taken([null, 0, 8.875, 100, 100.001, -1, Number.NaN], shareProblem)).toEqual([null, 0, 8.875, 100])
})

it('tells too many decimals from a number out of range', () => {
  const decimals = (most: number) => `Enter a number with at most ${most} decimals.`
  // Four decimals are read as NaN, which is neither below 0 nor above 100. The check for unread
  // numbers therefore has to come before the range, or 33.3333 would pass.
  expect([typedPercent('33.3333'), typedPercent('101')].map(shareProblem)).toEqual([
    decimals(3),
    'Enter a percentage from 0 to 100.',
  ])
  expect([typedCents('9.999'), -1].map(priceProblem)).toEqual([decimals(2), 'Enter an amount of $0 or more.'])
  expect([typedPercent('8.8755'), 31].map(rateProblem)).toEqual([decimals(3), 'Enter a rate from 0 to 30%.'])
  expect(payFault('commission', typedPercent('33.3333'))).toBe(decimals(3))
})
