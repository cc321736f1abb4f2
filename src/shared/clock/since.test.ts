/*
 * Checks that a shift counts as forgotten once it has passed midnight and is also very long or has
 * reached the morning.
 */
import { expect, it } from 'vitest'
import { seemsForgotten } from './since.ts'

it.each([
  ['10 PM', 'midnight', 22, 24, false],
  ['10 PM', '2 AM', 22, 26, false],
  ['10 PM', 'the next morning', 22, 32, true],
  ['the morning', 'midnight', 7, 24.5, true],
  ['the morning', 'the evening', 5, 23, false],
])('a shift since %s is seen at %s', (_, __, began, now, isForgotten) => {
  // Hours past 24 roll over into June 11: 24.5 becomes 1,470 minutes, which is 12:30 AM.
  const at = (hours: number) => new Date(2026, 5, 10, 0, hours * 60)
  expect(seemsForgotten(at(began), at(now))).toBe(isForgotten)
})
