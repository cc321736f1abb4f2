import { expect, it } from 'vitest'
import { priceProblem, shareProblem, typedWhole, wholeProblem } from './limits.ts'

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

it('lets no amount pass that the form would have to change', () => {
  const taken = (amounts: (number | null)[], problem: (amount: number | null) => string) =>
    amounts.filter((amount) => !problem(amount))
  expect(taken([null, 0, 100_000_00, 100_000_01, -1, Number.NaN], priceProblem)).toEqual([null, 0, 100_000_00])
  expect(taken([null, 0, 8.875, 100, 100.001, -1, Number.NaN], shareProblem)).toEqual([null, 0, 8.875, 100])
})
