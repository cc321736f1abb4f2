/*
 * Covers the time arithmetic beneath hourly pay, from joining and cutting plain intervals to the
 * minutes, paid pieces and estimates of shifts. Times are built on 2026-11-24 at a fixed offset
 * and now is passed in as 18:00, so open shifts and lunches have a known end. Expected minutes can
 * therefore be checked by hand.
 */
import { describe, expect, it } from 'vitest'
import { merge, span, subtract } from '../time/intervals.ts'
import * as TovrenaPay from './pay.ts'

const t = (time: string) => `2026-11-24T${time}-05:00`
const now = t('18:00:00')
const shift = (from: string, to: string | null, more = {}) => ({
  id: 's1',
  employee_id: 'ann',
  clock_in: t(from),
  clock_out: to && t(to),
  ...more,
})
/**
 * Names no shift unless told to, and then counts for whichever shift it is passed with.
 */
const lunch = (from: string, to: string | null, more = {}) => ({ start_at: t(from), end_at: to && t(to), ...more })

it('joins and cuts intervals', () => {
  // The pair that ends before it starts is dropped, and pieces that merely touch, such as 1 to 3
  // and 3 to 4, become one.
  const joined = merge([
    [5, 7],
    [9, 8],
    [1, 3],
    [3, 4],
    [2, 3],
  ])
  expect(joined).toEqual([
    [1, 4],
    [5, 7],
  ])
  // The cut from 4 to 5 lies in the gap and removes nothing; the one from 6 to 9 takes only what
  // overlaps.
  expect(
    subtract(joined, [
      [2, 3],
      [4, 5],
      [6, 9],
    ]),
  ).toEqual([
    [1, 2],
    [3, 4],
    [5, 6],
  ])
  expect(span(joined)).toBe(5)
})

describe('shift minutes', () => {
  const day = shift('08:00:00', '16:00:00')
  // The numbers are worked minutes, then lunch minutes. Only lunch inside the shift counts: 07:30
  // to 08:10 takes 10 minutes from a shift starting at 08:00. In the case with seconds, shift and
  // lunch are rounded separately, 481 less 30 giving 451, where rounding the exact difference of
  // 450:20 would give 450.
  it.each([
    ['an open shift runs until now', shift('08:00:00', null), null, 600, 0, true],
    ['an open lunch ends with the shift', day, lunch('15:30:00', null), 450, 30, false],
    ['an open lunch of an open shift', shift('08:00:00', null), lunch('17:00:00', null), 540, 60, true],
    ['clocked out before in', shift('08:00:00', '07:00:00'), lunch('07:10:00', '07:20:00'), 0, 0, false],
    ['lunch from before the shift', day, lunch('07:30:00', '08:10:00'), 470, 10, false],
    ['lunch after the shift', day, lunch('17:00:00', '17:30:00'), 480, 0, false],
    ['overlapping lunches', day, [lunch('12:00:00', '12:30:00'), lunch('12:15:00', '12:45:00')], 435, 45, false],
    ['the lunch of another shift', day, lunch('12:00:00', '12:30:00', { time_entry_id: 's2' }), 480, 0, false],
    ['seconds', shift('08:00:00', '16:00:40'), lunch('12:00:00', '12:30:20'), 451, 30, false],
    ['an unreadable clock-in', { ...day, clock_in: 'noon' }, null, 0, 0, false],
  ])('%s', (_, entry, breaks, worked, lunchMinutes, open) =>
    expect(TovrenaPay.shiftMinutes(entry, breaks, now)).toEqual({ worked, lunch: lunchMinutes, open }),
  )

  // From 22:00 to 06:00 is 7 hours when clocks go forward and 9 when they go back, which the
  // changing offsets express.
  it('lasts as long as the clock really ran when clocks change overnight', () => {
    const night = (clock_in: string, clock_out: string) => TovrenaPay.shiftMinutes({ clock_in, clock_out }, null, now)
    expect(night('2026-03-07T22:00:00-05:00', '2026-03-08T06:00:00-04:00').worked).toBe(420)
    expect(night('2026-10-31T22:00:00-04:00', '2026-11-01T06:00:00-05:00').worked).toBe(540)
  })
})

it('pays the pieces around lunch at the rate of the shift', () => {
  const entry = shift('08:00:00', '10:00:00', { hourly_rate: '18.50' })
  expect(TovrenaPay.paidSpans(entry, lunch('09:00:00', '09:30:00'), now)).toEqual([
    { start: '2026-11-24T13:00:00.000Z', end: '2026-11-24T14:00:00.000Z', rate: 18.5 },
    { start: '2026-11-24T14:30:00.000Z', end: '2026-11-24T15:00:00.000Z', rate: 18.5 },
  ])
  expect(TovrenaPay.paidSpans({ ...entry, hourly_rate: null }, null, now)[0]?.rate).toBeNull()
  // Without the rate column the piece has no rate key at all, which keeps "not recorded" apart
  // from a rate recorded as blank.
  expect(TovrenaPay.paidSpans(shift('08:00:00', '10:00:00'), null, now)[0]).not.toHaveProperty('rate')
  expect(TovrenaPay.paidSpans({ ...entry, estimated: true }, null, now)).toEqual([])
  expect(TovrenaPay.paidSpans({ ...entry, estimated: true, approved_at: now }, null, now)).toHaveLength(1)
})

it('estimates a shift from the activity of days without a clock-in', () => {
  const on = (day: string, time: string, employee_id = 'ann') => ({
    employee_id,
    at: `2026-11-${day}T${time}:00-05:00`,
  })
  // Unsorted on purpose: the estimate runs from the earliest to the latest activity, 07:58 to
  // 16:12, which is 494 minutes. Bob's 06:00 must not stretch Ann's day, the 26th isn't asked for,
  // and the entry without a time is ignored.
  const activity = [
    on('24', '16:12'),
    on('24', '07:58'),
    on('24', '06:00', 'bob'),
    on('24', '12:00'),
    on('23', '09:00'),
    on('25', '22:00'),
    on('26', '09:00'),
    { employee_id: 'ann', at: null },
  ]
  const days = ['2026-11-23', '2026-11-24', '2026-11-25']
  // An entry rules out an estimate for that person's day even if it is itself estimated, so Ann
  // gets none for the 23rd. Bob's entry on the 24th doesn't affect hers.
  const entries = [
    { employee_id: 'ann', clock_in: '2026-11-23T08:00:00-05:00', estimated: true },
    { employee_id: 'bob', clock_in: '2026-11-24T08:00:00-05:00' },
  ]
  // A single activity still yields a day, with 0 minutes, so it isn't lost. At 22:00 local time it
  // belongs to the 25th, although it is already the 26th in UTC.
  expect(TovrenaPay.estimateShifts(days, entries, activity, 'ann')).toEqual([
    { day: '2026-11-24', start: on('24', '07:58').at, end: on('24', '16:12').at, minutes: 494 },
    { day: '2026-11-25', start: on('25', '22:00').at, end: on('25', '22:00').at, minutes: 0 },
  ])
})
