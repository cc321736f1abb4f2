/*
 * Pins how overlapping spans share lanes and when the surplus turns into a crowd.
 */
import { expect, it } from 'vitest'
import { layLanes } from './calendar-lanes.ts'

const spans = (...rows: [from: number, to: number][]) =>
  rows.map(([from, to]) => ({ entry: `${from}-${to}`, from, to }))

it('shares the width among what meets, and gives it back afterwards', () => {
  const { placed, crowds } = layLanes(spans([0, 4], [1, 2], [2, 3], [4, 6]), 5)
  expect(placed.map(({ entry, lane, lanes }) => [entry, lane, lanes])).toEqual([
    ['0-4', 0, 2],
    ['1-2', 1, 2],
    ['2-3', 1, 2],
    ['4-6', 0, 1],
  ])
  expect(crowds).toEqual([])
})

it('counts what has no room instead of squeezing it in, and loses nothing', () => {
  // The first four spans need four lanes where three are allowed: lanes 0 and 1 stay, lanes 2 and
  // 3 merge into a crowd from 0 to 5.
  const { placed, crowds } = layLanes(spans([0, 2], [0, 2], [0, 2], [1, 5], [8, 9]), 3)
  expect(placed.map(({ entry, lane, lanes }) => [entry, lane, lanes])).toEqual([
    ['0-2', 0, 3],
    ['0-2', 1, 3],
    ['8-9', 0, 1],
  ])
  expect(crowds).toEqual([{ from: 0, to: 5, entries: ['0-2', '1-5'], lanes: 3 }])
})
