/*
 * Checks how instants become business days, days become weeks, and shifts become hours with the
 * doubtful ones listed apart. The time zone comes from a settings reader that all tests here
 * share, so whoever replaces it must put the empty one back.
 */
import { afterAll, expect, it } from 'vitest'
import { readSettingsFrom } from '../time/tz.ts'
import * as TovrenaTime from './hours.ts'

afterAll(() => readSettingsFrom(() => null))

// Without settings, midnight is at 05:00 UTC in winter and 04:00 in summer. The rows sit on both
// sides of it around the two clock changes; what can't be read as an instant gives an empty day.
it.each([
  ['2026-11-24T03:30:00Z', '2026-11-23'],
  ['2026-11-23T04:59:00Z', '2026-11-22'],
  ['2026-03-08T04:59:59Z', '2026-03-07'],
  ['2026-03-09T04:00:00Z', '2026-03-09'],
  ['2026-11-01T04:00:00Z', '2026-11-01'],
  ['2026-11-02T04:59:00Z', '2026-11-01'],
  ['soon', ''],
  [null, ''],
])('%o is on business day %o', (instant, day) => expect(TovrenaTime.dayOf(instant)).toBe(day))

it('follows the open business to another zone', () => {
  readSettingsFrom(() => ({ locale_prefs: { timezone: 'America/Los_Angeles' } }))
  // 07:30 UTC is 23:30 of the day before in Los Angeles, but already the 24th in the default zone.
  expect([TovrenaTime.TZ(), TovrenaTime.dayOf('2026-11-24T07:30:00Z')]).toEqual(['America/Los_Angeles', '2026-11-23'])
  readSettingsFrom(() => null)
})

// Weeks run from Monday to Sunday, also across the turn of a year.
it.each([
  ['2026-11-23', '2026-11-23', '2026-11-29'],
  ['2026-11-29', '2026-11-23', '2026-11-29'],
  ['2027-01-01', '2026-12-28', '2027-01-03'],
])('%s lies in the week from %s to %s', (day, start, end) => {
  const week = TovrenaTime.weekOf(day)
  expect(week).toMatchObject({ start, end })
  expect([week.days.length, week.days[0], week.days[6]]).toEqual([7, start, end])
})

it('counts a week of shifts and sets the doubtful ones apart', () => {
  const now = '2026-11-25T15:00:00Z' // Wednesday, 10:00
  const shift = (id: string, clock_in: string, clock_out: string | null, more = {}) => ({
    id,
    clock_in: `2026-11-${clock_in}:00-05:00`,
    clock_out: clock_out && `2026-11-${clock_out}:00-05:00`,
    ...more,
  })
  // An open shift counts up to now: 12 hours since yesterday evening are believed, 26 since
  // yesterday morning are missing an end. Sixteen hours are not yet long, a minute more is. An
  // approval lets an estimate count and takes a long shift off the list.
  const shifts = [
    shift('last week', '22T23:00', '23T07:00'),
    shift('exactly 16 hours', '23T00:00', '23T16:00'),
    shift('third of an hour', '23T16:00', '23T16:20'),
    shift('open for days', '23T20:00', null),
    shift('open since yesterday evening', '24T22:00', null),
    shift('open since yesterday morning', '24T08:00', null),
    shift('auto', '24T08:00', '24T18:00', { auto_closed: true }),
    shift('guess', '25T08:00', null, { estimated: true }),
    shift('guess, open for days', '23T08:00', null, { estimated: true }),
    shift('approved', '25T08:00', '25T09:00', { estimated: true, approved_at: now }),
    shift('backwards', '25T09:00', '25T08:00'),
    shift('long', '26T00:00', '26T16:01'),
    shift('long, and looked at', '27T00:00', '27T17:00', { approved_at: now }),
  ]
  const result = TovrenaTime.hours(shifts, TovrenaTime.weekOf('2026-11-25'), now)
  expect(result).toMatchObject({
    total: 62.35,
    open: true,
    missing: ['open for days', 'open since yesterday morning', 'auto'],
    estimated: ['guess', 'guess, open for days'],
    long: ['long'],
  })
  // Monday is 16 hours and 20 minutes, 16.33. Missing and estimated shifts add nothing, so
  // Wednesday has just the approved hour; a long one still counts, 16.02 on Thursday. A shift that
  // ends before it starts adds 0.
  expect(Object.values(result.byDay)).toEqual([16.33, 12, 1, 16.02, 17, 0, 0])
  // A shift over midnight belongs wholly to the day it began: all 8 hours are Sunday's, none
  // Monday's.
  expect(TovrenaTime.hours(shifts, TovrenaTime.weekOf('2026-11-22'), now).byDay['2026-11-22']).toBe(8)
})
