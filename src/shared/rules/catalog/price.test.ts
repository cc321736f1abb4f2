/*
 * Checks which price counts on a given day and when a sale replaces it. The day is passed in each
 * case, so results don't depend on the clock.
 */
import { expect, it } from 'vitest'
import { inEffect } from './price.ts'

const row = { price: 120, sale_price: 99 }
/**
 * The end carries a time, of which the first ten characters count, so the whole last day is
 * included.
 */
const march = { ...row, sale_start: '2026-03-01', sale_end: '2026-03-31T23:00:00Z' }
const day = '2026-03-31'

// With dates present, `sale_on` can't extend the sale. 119.999 rounds to 120 and is no reduction;
// 1.005 times 100 falls just below 100.5, and the nudge makes it 1.01.
it.each([
  ['the switch turns an undated sale on', { ...row, sale_on: true }, day, 99],
  ['and off', { ...row, sale_on: false }, day, null],
  ['or was never set', row, day, null],
  ['first day', march, '2026-03-01', 99],
  ['last day', march, '2026-03-31', 99],
  ['day before', { ...march, sale_on: true }, '2026-02-28', null],
  ['day after', { ...march, sale_on: true }, '2026-04-01', null],
  ['only a start', { ...row, sale_start: '2026-03-01' }, '2030-01-01', 99],
  ['only an end', { ...row, sale_end: '2026-03-01' }, '2026-03-02', null],
  ['a sale at nothing', { price: '120', sale_price: 0, sale_on: true }, day, 0],
  ['a sale price equal to the price', { price: 120, sale_price: 120, sale_on: true }, day, null],
  ['equal once rounded', { price: 120, sale_price: 119.999, sale_on: true }, day, null],
  ['half a cent goes up', { price: 120, sale_price: 1.005, sale_on: true }, day, 1.01],
])('%s', (_, item, on, sale) => {
  const expected =
    sale === null ? { price: 120, regular: null, onSale: false } : { price: sale, regular: 120, onSale: true }
  expect(inEffect(item, on)).toEqual(expected)
})

it.each([null, {}, { price: '' }, { price: 'x', sale_price: 5, sale_on: true }])('has no price for %o', (item) => {
  expect(inEffect(item, day)).toEqual({ price: null, regular: null, onSale: false })
})
