/*
 * Checks the lanes of spans that meet in a chain, given out of order.
 */
import { expect, it } from 'vitest'
import { layLanes } from './calendar-lanes.ts'

it('shares the width among what meets, and gives it back afterwards', () => {
  const rows = [
    [4, 6],
    [1, 2],
    [0, 4],
    [2, 3],
    [3, 5],
  ] as const
  const placed = layLanes(rows.map(([from, to]) => ({ from, to })))
  expect(placed.map(({ from, to, lane, lanes }) => [from, to, lane, lanes])).toEqual([
    [0, 4, 0, 2],
    [1, 2, 1, 2],
    [2, 3, 1, 2],
    [3, 5, 1, 2],
    [4, 6, 0, 2],
  ])
  // Row 6 begins exactly where the group ends, so this span gets the full width.
  expect(layLanes([...placed, { from: 6, to: 7 }]).at(-1)).toEqual({ from: 6, to: 7, lane: 0, lanes: 1 })
})
