/*
 * Checks the way from a datetime-local text to an instant and back in one fixed zone, including
 * clock changes and unusable input.
 */
import { expect, test } from 'vitest'
import { fromLocalInput, toLocalInput } from './clock-input.ts'
import { typedDay } from './days.ts'

const ZONE = 'America/New_York'

test.each([
  ['an ordinary day', '2026-12-24T09:05', '2026-12-24T14:05:00.000Z', '2026-12-24T09:05'],
  ['midnight', '2026-12-24T00:00', '2026-12-24T05:00:00.000Z', '2026-12-24T00:00'],
  ['a time that the clock skips', '2026-03-08T02:30', '2026-03-08T07:30:00.000Z', '2026-03-08T03:30'],
  ['a time that it shows twice', '2026-11-01T01:30', '2026-11-01T05:30:00.000Z', '2026-11-01T01:30'],
])('%s', (_, typed, instant, shown) => {
  expect(fromLocalInput(typed, ZONE)).toBe(instant)
  // The skipped 02:30 comes back as 03:30, so the shown text needs a column of its own.
  expect(toLocalInput(instant, ZONE)).toBe(shown)
})

test('two digits of a year are of this century', () => {
  const typed = ['0027-01-05', '0202-01-05', '1926-01-05', '2100-12-31', '2101-01-01', '2027-02-29', '']
  // Only a leading 00 gets a century, so 0202 stays as it is and falls below 2000.
  expect(typed.map(typedDay)).toEqual(['2027-01-05', null, null, '2100-12-31', null, null, ''])
  expect(fromLocalInput('0027-01-05T09:00', ZONE)).toBe('2027-01-05T14:00:00.000Z')
})

test('nothing is read from an empty or half-typed field', () => {
  // 2026-12 fails the pattern; 2026-02-31 matches it but is no real day.
  expect(['', '2026-12', '2026-02-31T09:00'].map((typed) => fromLocalInput(typed, ZONE))).toEqual([null, null, null])
  expect(toLocalInput(null, ZONE)).toBe('')
})
