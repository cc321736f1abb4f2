/*
 * Checks clock labels, calendar days, time zones and text cells against tables of expected
 * results. The day and zone cases gather around clock changes, leap days and year ends, where
 * counting plain hours goes wrong. Expected instants are in UTC, whatever zone the device is in.
 */
import { describe, expect, it } from 'vitest'
import { csvCell, fillPlaceholders, fold } from '../values/text.ts'
import { labelOf, minutesOf } from './clock.ts'
import { addDays, daysBetween, isDay, weekStartOf } from './days.ts'
import { instantOf, wallTime } from './zones.ts'

describe('clock labels', () => {
  it.each([
    ['12:00 AM', 0],
    ['12:30 PM', 750],
    [' 7:05pm ', 1145],
    ['19:30', null],
    ['', null],
    [null, null],
  ])('reads %o as %o', (label, minutes) => expect(minutesOf(label)).toBe(minutes))
  // The remainder of -30 stays negative in JavaScript, so a day is added before the second one:
  // 1410 minutes. 1500 leaves 60.
  it('wraps around midnight in both directions', () => {
    expect([labelOf(-30), labelOf(1500)]).toEqual(['11:30 PM', '1:00 AM'])
  })
})

describe('days', () => {
  it('counts calendar days across clock changes, leap days and years', () => {
    expect(addDays('2026-03-08', 1)).toBe('2026-03-09')
    expect(addDays('2028-02-28', 1)).toBe('2028-02-29')
    expect(daysBetween('2026-10-31', '2026-11-02')).toBe(2)
    // 1 January 2027 is a Friday, weekday 5, so its Monday lies (5 + 6) % 7 = 4 days back.
    expect(weekStartOf('2027-01-01', 'mon')).toBe('2026-12-28')
    expect(weekStartOf('2026-11-29', 'sun')).toBe('2026-11-29')
  })
  it('refuses days that no calendar has', () => {
    expect([isDay('2026-02-30'), isDay('2026-2-3'), isDay('2026-02-28')]).toEqual([false, false, true])
  })
})

describe('zones', () => {
  const zone = 'America/New_York'
  it.each([
    ['before the change', zone, '2026-03-08', 1, '2026-03-08T06:00'],
    ['in the skipped hour', zone, '2026-03-08', 2.5, '2026-03-08T07:30'],
    ['after the change', zone, '2026-03-08', 4, '2026-03-08T08:00'],
    ['in the hour that comes twice', zone, '2026-11-01', 1.5, '2026-11-01T05:30'],
    ['after it', zone, '2026-11-01', 5, '2026-11-01T10:00'],
    ['in the skipped hour', 'Europe/Berlin', '2026-03-29', 2.5, '2026-03-29T01:30'],
    ['in the hour that comes twice', 'Europe/Berlin', '2026-10-25', 2.5, '2026-10-25T00:30'],
    ['in the skipped half hour', 'Australia/Lord_Howe', '2026-10-04', 2.25, '2026-10-03T15:45'],
    ['in the skipped hour', 'Pacific/Auckland', '2026-09-27', 2.5, '2026-09-26T14:30'],
    ['at the end of the day of the change', 'Pacific/Auckland', '2026-09-27', 23, '2026-09-27T10:00'],
  ])('finds the instant of a wall time %s in %s', (_, place, day, hours, instant) => {
    // For 2.5 hours on 2026-03-08 in New York neither offset shows 02:30 again, so the one before
    // the change, UTC-5, decides: 07:30Z. A null instant becomes undefined here and fails the
    // case.
    expect(instantOf(day, hours * 60, place)?.toISOString()).toBe(`${instant}:00.000Z`)
  })
  it('shows midnight as minute 0 of the new day', () => {
    expect(wallTime(Date.parse('2026-07-01T04:00:00Z'), zone)).toEqual({ day: '2026-07-01', minutes: 0 })
  })
})

describe('text', () => {
  it('fills placeholders once and only from own values', () => {
    // Inserted values are not scanned again: the {b} that comes from a stays as text, and so does
    // $&, which a replacement string would expand.
    expect(fillPlaceholders('{a} {b} {constructor}', { a: '{b} $&', b: 1 })).toBe('{b} $& 1 {constructor}')
  })
  it('guards CSV cells against formulas and separators', () => {
    const cells = ['=1+1', 'a,"b"', null, 'Gate;=1+1', '\t@SUM(A1)', 'a - b'].map(csvCell)
    // The apostrophe goes directly before the formula sign, even behind a semicolon or tab; a
    // minus after other text gets none.
    expect(cells).toEqual(["'=1+1", '"a,""b"""', '', `"Gate;'=1+1"`, `"\t'@SUM(A1)"`, 'a - b'])
  })
  it('folds accents', () => expect(fold(' JOSÉ ')).toBe('jose'))
})
