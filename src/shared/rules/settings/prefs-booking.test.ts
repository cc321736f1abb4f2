/*
 * Checks that null falls back to six days, while lists are filtered and put in week order.
 */
import { expect, it } from 'vitest'
import { offeredDays } from './prefs-booking.ts'

it('tells a business without a list of days from one that offers none', () => {
  expect(offeredDays(null)).toEqual(['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'])
  expect(offeredDays([])).toEqual([])
  expect(offeredDays(['Sat', 'Sun', 'Someday'])).toEqual(['Sun', 'Sat'])
})
