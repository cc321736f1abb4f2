/*
 * Checks that a price typed in cents becomes a total in dollars, where zero counts as a price but
 * null and NaN give none.
 */
import { expect, it } from 'vitest'
import { type SavedLines, totalByHand } from './saved-lines.ts'

it.each([
  ['a free redo', 0, 0],
  ['an agreed price', 12_550, 125.5],
  ['nothing typed yet', null, null],
  ['no amount', Number.NaN, null],
])('a total by hand can be %s', (_, price, total) => {
  expect(totalByHand({ override: { price, reason: '' } } as SavedLines)).toBe(total)
})
