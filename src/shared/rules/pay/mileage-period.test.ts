/*
 * Runs the four period names against fixed days and compares both ends of the range, across a turn
 * of the year and a leap February too.
 */
import { expect, test } from 'vitest'
import { mileagePeriod } from './mileage-period.ts'

test.each([
  ['this-month', '2026-12-31', '2026-12-01', '2026-12-31'],
  ['last-month', '2027-01-15', '2026-12-01', '2026-12-31'],
  ['last-month', '2028-03-31', '2028-02-01', '2028-02-29'],
  ['this-year', '2026-06-01', '2026-01-01', '2026-12-31'],
  ['last-year', '2026-06-01', '2025-01-01', '2025-12-31'],
] as const)('%s on %s', (period, today, from, to) => {
  expect(mileagePeriod(period, today)).toEqual({ from, to })
})
