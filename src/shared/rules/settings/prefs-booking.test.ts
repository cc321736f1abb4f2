import { expect, it } from 'vitest'
import { DAYS_AHEAD, JOBS_AT_ONCE, offeredDays, typedLimit, typedVans } from './prefs-booking.ts'

it.each([
  ['', null, 0],
  [' 7 ', 7, 7],
  ['0', Number.NaN, 0],
  ['51', Number.NaN, 51],
  ['61', Number.NaN, Number.NaN],
  ['1.5', Number.NaN, Number.NaN],
  ['-1', Number.NaN, Number.NaN],
  ['two', Number.NaN, Number.NaN],
])('%o is a limit of %o jobs at once and of %o days ahead', (typed, jobs, days) => {
  expect(typedLimit(typed, JOBS_AT_ONCE)).toBe(jobs)
  expect(typedLimit(typed, DAYS_AHEAD)).toBe(days)
})

it.each([
  ['', 1],
  ['0', 1],
  ['-3', 1],
  ['3.9', 3],
  ['25', 20],
])('%o vans count as %o', (typed, vans) => {
  expect(typedVans(typed)).toBe(vans)
})

it('tells a business without a list of days from one that offers none', () => {
  expect(offeredDays(null)).toEqual(['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'])
  expect(offeredDays([])).toEqual([])
  expect(offeredDays(['Sat', 'Sun', 'Someday'])).toEqual(['Sun', 'Sat'])
})
