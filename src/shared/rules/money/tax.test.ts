/*
 * Checks the taxable share of a job's lines, the tax that follows from it and the words that
 * announce it beside a price.
 */
import { expect, it } from 'vitest'
import { taxableShare, taxPreview, taxToCome } from './tax.ts'

const line = (unit_price: number, taxable?: boolean) => ({ qty: 1, unit_price, taxable })

it.each([
  ['every line taxable', [line(100), line(100, true)], 200, 10, 20],
  ['half of the lines taxable', [line(100), line(100, false)], 200, 10, 10],
  ['nothing taxable', [line(100, false)], 200, 10, 0],
  ['lines without a price', [line(0, false)], 200, 10, 20],
  ['no lines', null, 200, 10, 20],
  ['half a cent goes up', null, 20.1, 5, 1.01],
])('%s', (_, items, total, rate, tax) => {
  // The 3 of earlier tax is in the total and must come out again before the rate applies. Lines
  // worth 0 give no share, so the whole base is taxed.
  expect(taxPreview({ total: total + 3, taxTotal: 3, items }, rate)).toBe(tax)
})

it('adds quantities in whole cents', () => {
  // 3 × 0.1 isn't exactly 0.3 in floating point, so the sums need rounding. A line without a
  // quantity adds nothing.
  const items = [{ qty: 3, unit_price: '0.1' }, { qty: 1, unit_price: 0.2, taxable: false }, { unit_price: 5 }]
  expect(taxableShare(items)).toEqual({ all: 0.5, taxable: 0.3 })
})

// No words follow when nothing priced is taxable, or when the rate is 0 or above the limit of 30.
it.each([
  [' plus 8.875% tax', 8.875, [line(100), line(100, true)]],
  [' plus 10% tax on taxable items', 10, [line(100), line(100, false)]],
  ['', 10, [line(100, false), line(0)]],
  ['', 0, [line(100)]],
  ['', 31, [line(100)]],
])('a price is said to be "%s"', (words, rate, items) => {
  expect(taxToCome({ enabled: true, rate }, items)).toBe(words)
  expect(taxToCome({ enabled: false, rate }, items)).toBe('')
})
