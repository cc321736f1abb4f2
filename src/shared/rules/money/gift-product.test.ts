/*
 * Covers the reading of typed gift card amounts into cents, the form check that builds on it, and
 * the price text shown for a product. The reading depends on the separators in the shared locale
 * state, so its table sets them before each call and the hook resets them.
 */
import { afterEach, expect, test } from 'vitest'
import { set } from '../values/locale.ts'
import { checkGiftProduct, productPrices, typedAmounts } from './gift-product.ts'

/**
 * Amounts are dollars as typed, but the limits are cents: 2500 is $25.
 */
const form = { name: 'eGift Card', amounts: '50, 100', allowCustom: false, min: 2500, max: 50_000 }

afterEach(() => set())

const EUROPEAN = { thousands: '.', decimal: ',' } as const
const SPACED = { thousands: ' ', decimal: ',' } as const

// A sign between digits joins them only if the result can be sold: '1,500' is one card of $1,500,
// while '50,100' would be $50,100, above the $10,000 limit, and so is two.
test.each([
  ['$50, 100 200,', {}, [5000, 10_000, 20_000]],
  ['12.5', {}, [1250]],
  ['  ', {}, []],
  ['fifty', {}, [Number.NaN]],
  ['$250, $1,500', {}, [25_000, 150_000]],
  ['250 1,500', {}, [25_000, 150_000]],
  ['$1,500.50', {}, [150_050]],
  ['50,100,200', {}, [5000, 10_000, 20_000]],
  ['50,100', {}, [5000, 10_000]],
  ['1.500, 12,50', EUROPEAN, [150_000, 1250]],
  ['50 100 200', SPACED, [5000, 10_000, 20_000]],
  ['250, 1 500', SPACED, [25_000, 150_000]],
])('%o in %o gives %o', (text, formats, cents) => {
  set(formats)
  expect(typedAmounts(text)).toEqual(cents)
})

// Limits count only while custom amounts are allowed. A minimum above the maximum is reported on
// the minimum alone.
test.each([
  ['fixed amounts', {}, ''],
  ['the smallest and the largest', { amounts: '1 10000' }, ''],
  ['too small', { amounts: '0.5' }, 'amounts'],
  ['too large', { amounts: '50, 10001' }, 'amounts'],
  ['no amount', { amounts: 'fifty' }, 'amounts'],
  ['nothing to buy', { amounts: '' }, 'amounts'],
  ['any amount', { amounts: '', allowCustom: true }, ''],
  ['limits the wrong way round', { allowCustom: true, min: 60_000 }, 'min'],
  ['no upper limit', { allowCustom: true, max: null }, 'max'],
  ['a limit above the largest card', { allowCustom: true, max: 1_000_001 }, 'max'],
  ['an unreadable limit', { allowCustom: true, min: Number.NaN }, 'min'],
  ['limits that do not count', { min: null, max: null }, ''],
  ['no name', { name: ' ' }, 'name'],
])('%s', (_, change, wrong) => {
  // Joining the keys makes a row fail if a second field is reported as well.
  expect(Object.keys(checkGiftProduct({ ...form, ...change })).join()).toBe(wrong)
})

test('prices read without their empty cents', () => {
  // Stored products hold dollars, unlike the form's limits in cents.
  const product = { fixed_amounts: [50, 1000, 12.5], allow_custom: true, min_amount: 25, max_amount: 500 }
  expect(productPrices(product)).toBe('$50, $1,000, $12.50 · any amount $25–$500')
})
