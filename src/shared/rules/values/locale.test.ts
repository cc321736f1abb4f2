/*
 * Checks how dates, times and amounts are written under different preferences, and how a time zone
 * is chosen, read and named. The preferences are state shared by the module: a test sets them
 * before it formats, and the hook sets them back afterwards.
 */
import { afterEach, describe, expect, it } from 'vitest'
import * as TovrenaTZ from '../time/tz.ts'
import * as TovrenaLocale from './locale.ts'

afterEach(() => TovrenaLocale.set())

/**
 * Months count from zero, so 9 is October. The date is made in the machine's own zone, unlike a
 * date text without a time, which is parsed as UTC.
 */
const october21 = new Date(2026, 9, 21)

it.each([
  ['mdy', 'Oct 21', 'Wednesday, Oct 21', 'Wednesday, October 21, 2026', '10/21/26'],
  ['dmy', '21 Oct', 'Wednesday, 21 Oct', 'Wednesday 21 October 2026', '21/10/26'],
  ['ymd', '2026 Oct 21', 'Wednesday, 21 Oct', '2026 October 21, Wednesday', '26-10-21'],
] as const)('dates in the order %s', (date_order, short, agenda, long, numeric) => {
  TovrenaLocale.set({ date_order })
  // In the order of the table's columns; `undefined` asks for the default style, the short one.
  const styles = [undefined, 'agenda', 'long', 'numeric'] as const
  expect(styles.map((style) => TovrenaLocale.formatDate(october21, style))).toEqual([short, agenda, long, numeric])
})

it('shows nothing for what is no date', () => {
  // A text is not parsed, even when it reads like a date. The arrow function keeps the index that
  // `map` passes on from arriving as the style.
  expect([new Date('x'), '2026-10-21', null].map((date) => TovrenaLocale.formatDate(date))).toEqual(['', '', ''])
})

it.each([
  ['7:30 AM', '07:30'],
  ['12:05 AM', '00:05'],
  ['12:30 PM', '12:30'],
  ['7:30 pm', '19:30'],
  ['19:30', '19:30'],
  [null, ''],
])('%o on the 24-hour clock is %o', (label, shown) => {
  // Has to run before the clock is set: until then a label is shown as it was stored, even
  // '19:30'.
  expect(TovrenaLocale.formatTime(label)).toBe(label ?? '')
  TovrenaLocale.set({ time: '24h' })
  expect(TovrenaLocale.formatTime(label)).toBe(shown)
})

// A preference with the same sign for thousands and decimals would be ambiguous, so the last row
// falls back to the usual comma and point.
it.each([
  [{}, 12345.67, '$12,345.67'],
  [{}, -0.5, '-$0.50'],
  [{}, 'none', '$0.00'],
  [{ thousands: '.', decimal: ',' }, 12345.67, '$12.345,67'],
  [{ thousands: ' ', decimal: ',' }, 12345.67, '$12 345,67'],
  [{ thousands: '' }, 1234567.89, '$1234567.89'],
  [{ thousands: '.', decimal: '.' }, 1234.5, '$1,234.50'],
] as const)('with %o %o reads %o', (prefs, amount, text) => {
  TovrenaLocale.set(prefs)
  expect(TovrenaLocale.formatMoney(amount)).toBe(text)
})

it('rounds a half up and drops the sign without decimals', () => {
  // 1234.5 is exactly a half in binary, too, and rounding to the even neighbour would give 1,234.
  expect(TovrenaLocale.formatNumber(1234.5, 0)).toBe('1,235')
})

describe('time zone', () => {
  // An unknown zone, preferences that are no object and missing settings all end at New York.
  it.each([
    [{ locale_prefs: { timezone: 'Europe/London' } }, 'Europe/London'],
    [{ locale_prefs: { timezone: 'Mars/Olympus' } }, 'America/New_York'],
    [{ locale_prefs: 'Europe/London' }, 'America/New_York'],
    [null, 'America/New_York'],
  ])('of %o is %s', (settings, zone) => expect(TovrenaTZ.of(settings)).toBe(zone))

  // Minutes count from local midnight: 02:30 UTC is 18:30 of the day before in Los Angeles, so 18
  // × 60 + 30 = 1110. The New York rows lie around the clock changes of 2026: midnight on March 9
  // is 04:00 UTC, but 23:59 on November 1 is 04:59 UTC.
  it.each([
    ['2026-03-01T02:30:00Z', 'America/Los_Angeles', '2026-02-28', 1110],
    ['2026-03-01T02:30:00Z', 'Europe/London', '2026-03-01', 150],
    ['2026-03-08T04:59:00Z', 'America/New_York', '2026-03-07', 1439],
    ['2026-03-09T04:00:00Z', 'America/New_York', '2026-03-09', 0],
    ['2026-11-02T04:59:00Z', 'Nowhere', '2026-11-01', 1439],
  ])('%s in %s', (at, zone, day, minutes) => {
    expect(TovrenaTZ.now(zone, Date.parse(at))).toEqual({ day, minutes })
  })

  it('offers the usual zones by name and every other one once', () => {
    const groups = TovrenaTZ.choices()
    const ids = groups.flatMap(({ zones }) => zones.map(({ id }) => id))
    expect(groups.map(({ label, zones }) => [label, zones.length]).slice(0, 2)).toEqual([
      ['United States', 8],
      ['Canada', 7],
    ])
    // A zone that has a name of its own must not appear again among the others.
    expect(new Set(ids).size).toBe(ids.length)
    // A zone without such a name is shown by its id, with spaces for underscores.
    expect(['America/Chicago', 'America/Argentina/Buenos_Aires', ''].map((id) => TovrenaTZ.label(id))).toEqual([
      'Central Time (Chicago)',
      'America/Argentina/Buenos Aires',
      '',
    ])
  })
})
