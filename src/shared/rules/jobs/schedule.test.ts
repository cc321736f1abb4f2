/*
 * Pins down how an edited day, start and length become an end, messages, labels and the columns of
 * a jobs row, and how a shop drop-off is planned, offered and recorded. Cases begin with one valid
 * state or job and override just the fields they are about. Plans are read on the business's
 * clock, whose settings come from a source that some tests replace. Where none are given, the
 * expected instants in November lie five hours ahead of the wall time.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { readSettingsFrom } from '../time/tz.ts'
import * as TovrenaDropoff from './dropoff.ts'
import * as schedule from './schedule.ts'

// The settings source outlives a test, so without this reset a zone set by one case, such as
// Berlin, would shift the instants expected by later ones.
afterEach(() => readSettingsFrom(() => null))

/**
 * The default starts at minute 570 and lasts 210, so it ends at minute 780, which is 1:00 PM.
 */
const state = (more: Partial<schedule.ScheduleState> = {}): schedule.ScheduleState => ({
  date: '2026-11-18',
  time: '9:30 AM',
  allDay: false,
  duration: 210,
  ...more,
})

describe('the end of a job', () => {
  it.each([
    [{}, { date: '2026-11-18', time: '1:00 PM' }],
    [
      { time: '10:00 PM', duration: 180 },
      { date: '2026-11-19', time: '1:00 AM' },
    ],
    [{ duration: -5 }, { date: '2026-11-18', time: '9:30 AM' }],
    [{ duration: 10_080 }, { date: '2026-11-25', time: '9:30 AM' }],
    [{ allDay: true }, null],
    [{ time: '' }, null],
    [{ date: '' }, null],
  ])('with %o is %o', (more, end) => expect(schedule.endOf(state(more))).toEqual(end))

  // Work until 5 AM belongs to the day before. From 10:00 PM, 420 minutes end at exactly 5:00 AM
  // and add no day, while one minute more moves the last day to the 19th.
  it.each([
    ['within the day', {}, null],
    ['at night', { time: '10:00 PM', duration: 420 }, null],
    ['the next morning', { time: '10:00 PM', duration: 421 }, '2026-11-19'],
    ['days later', { duration: 3 * 1440 }, '2026-11-21'],
    ['of no time of day', { allDay: true, duration: 3000 }, null],
  ])('%s is on its last day', (_, more, day) => expect(schedule.lastDayOf(state(more))).toBe(day))

  it.each([
    ['2026-03-07', 'spring', 3],
    ['2026-10-31', 'autumn', 5],
  ])('keeps wall time on the night of the %s clock change (%s)', (date, _, hours) => {
    const night = state({ date, time: '11:00 PM', duration: 240 })
    const end = schedule.endDate(night)!
    expect(end.getHours()).toBe(3)
    // The end is counted on the clock, so 240 minutes after 11 PM reads 3 AM on both nights,
    // although 3 hours really pass in spring and 5 in autumn. As getHours reads the device's zone,
    // that zone has to agree with the plan's clock here.
    expect((end.getTime() - schedule.startDate(night)!.getTime()) / 3_600_000).toBe(hours)
  })

  it.each([
    ['2026-11-18', '9:30 AM', { scheduleError: 'The end has to be after the start.' }],
    ['2026-11-25', '9:45 AM', { scheduleError: 'A job can last up to 7 days.' }],
    ['2026-11-25', '9:30 AM', { duration: 10_080, durationEdited: true, scheduleError: undefined }],
    ['2026-11-18', '', null],
  ])('set to %s %s changes %o', (date, time, change) => {
    // Seven days are 10,080 minutes and still allowed; 9:45 AM makes 10,095 and is refused. A
    // valid end also returns an undefined scheduleError, so that merging the change clears an
    // earlier message, and an end without a time changes nothing.
    expect(schedule.endChange(state(), { date, time })).toEqual(change)
  })
})

it.each([
  [1590, '1d 2h 30m'],
  [45, '45m'],
  [10_080, '7d'],
  [-3, ''],
  [undefined, ''],
])('%o minutes read %o', (minutes, text) => expect(schedule.durationLabel(minutes)).toBe(text))

// The year is shown only when it differs from that of the given now, which is fixed so that the
// result does not depend on the day of the run.
it.each([
  ['2026-11-18', 'Wed, Nov 18'],
  ['2027-01-06', 'Wed, Jan 6, 2027'],
  ['2026-11', 'Pick a date'],
])('in 2026 the day %s reads %o', (day, text) => expect(schedule.dateLabel(day, new Date(2026, 5, 1))).toBe(text))

it('adds a stored time to the quarter hours at its place', () => {
  expect(schedule.timeChoices(300, '5:10 AM').slice(0, 3)).toEqual(['5:00 AM', '5:10 AM', '5:15 AM'])
  // A stored time before the first choice is kept too and sorts to the front. From 5:00 AM to
  // midnight there are 1140 minutes, hence 76 quarter hours.
  expect(schedule.timeChoices(300, '4:30 AM')[0]).toBe('4:30 AM')
  expect(schedule.timeChoices(300)).toHaveLength(76)
})

it.each([
  [{ dropoffTime: '8:00 AM' }, 'Pick a date for the drop-off.'],
  [{ dropoffDate: '2026-11-18', dropoffTime: '10:00 AM' }, 'Drop-off is after the start.'],
  [{ dropoffDate: '2026-11-19' }, 'Drop-off is after the start.'],
  [{ dropoffDate: '2026-11-18', dropoffTime: '9:30 AM' }, ''],
  [{ dropoffDate: '2026-11-18', dropoffTime: '10:00 AM', allDay: true }, ''],
  [{ dropoffDate: '2026-11-17', dropoffTime: '6:00 PM' }, ''],
])('a drop-off with %o: %o', (more, problem) => expect(schedule.dropoffProblem(state(more))).toBe(problem))

it('stores a length only when it was chosen, and no times for a whole day', () => {
  expect(schedule.scheduleColumns(state())).toEqual({
    service_date: '2026-11-18',
    service_time: '9:30 AM',
    start_time: '2026-11-18T14:30:00.000Z',
    end_time: '2026-11-18T18:00:00.000Z',
    planned_minutes: null,
  })
  // The second argument says that the row already had a planned length, which keeps it stored even
  // though this edit did not touch it.
  expect(schedule.scheduleColumns(state(), true).planned_minutes).toBe(210)
  expect(schedule.scheduleColumns(state({ allDay: true, durationEdited: true }))).toEqual({
    service_date: '2026-11-18',
    service_time: null,
    start_time: null,
    end_time: null,
    planned_minutes: null,
  })
})

it.each([
  ['America/Los_Angeles', '2026-11-18T17:30:00.000Z', '2026-11-18T21:00:00.000Z'],
  ['Europe/Berlin', '2026-11-18T08:30:00.000Z', '2026-11-18T12:00:00.000Z'],
])('plans on the clock of a business in %s, wherever the device is', (timezone, start_time, end_time) => {
  readSettingsFrom(() => ({ locale_prefs: { timezone } }))
  expect(schedule.scheduleColumns(state())).toMatchObject({ start_time, end_time, service_time: '9:30 AM' })
})

it.each([
  ['America/New_York', '2026-03-08', '2026-03-08T07:30:00.000Z'],
  ['Europe/Berlin', '2026-03-29', '2026-03-29T01:30:00.000Z'],
])('starts after the hour that a clock change in %s skips', (timezone, date, start) => {
  readSettingsFrom(() => ({ locale_prefs: { timezone } }))
  // 2:30 AM does not exist on these nights. Both results read 3:30 AM on the new summer time:
  // 07:30 UTC is four hours behind in New York, and 01:30 UTC is two hours ahead in Berlin.
  expect(schedule.startDate(state({ date, time: '2:30 AM' }))?.toISOString()).toBe(start)
})

describe('shop drop-off', () => {
  const job = { locationType: 'shop', status: 'Confirmed', date: new Date(2026, 2, 4), time: '9:30 AM' }

  it.each([
    [{}, { date: '2026-03-04', time: '9:30 AM', own: false }, ''],
    [{ allDay: true }, { date: '2026-03-04', time: null, own: false }, ''],
    [
      { dropoffDate: '2026-03-04', dropoffTime: '8:00 AM' },
      { date: '2026-03-04', time: '8:00 AM', own: true },
      'Drop-off 8:00 AM',
    ],
    [
      { dropoffDate: '2026-03-03', dropoffTime: '4:00 PM' },
      { date: '2026-03-03', time: '4:00 PM', own: true },
      'Drop-off Tue 4:00 PM',
    ],
    [{ dropoffDate: '2026-03-03' }, { date: '2026-03-03', time: null, own: true }, ''],
    [{ date: null }, null, ''],
    [{ locationType: 'field', dropoffDate: '2026-03-03', dropoffTime: '4:00 PM' }, null, ''],
  ])('%o is planned as %o and shown as %o', (more, planned, chip) => {
    // Without a drop-off day the vehicle is planned for the start of the job and own is false,
    // which leaves the chip empty. The chip needs a time as well, and names the weekday only when
    // the day differs from the job's.
    expect(TovrenaDropoff.scheduled({ ...job, ...more })).toEqual(planned)
    expect(TovrenaDropoff.chip({ ...job, ...more })).toBe(chip)
  })

  const at = '2026-03-04T04:30:00Z'
  it.each([
    [{}, {}, 'drop pick'],
    [{ droppedOffAt: at }, { isManager: true }, 'pick canCorrect'],
    [{ status: 'Completed' }, { hasPhone: true }, 'drop pick ready'],
    [{ status: 'Completed' }, { hasPhone: true, noTexts: true }, 'drop pick'],
    [{ status: 'Completed', pickedUpAt: at }, { hasPhone: true }, 'drop'],
    [{ status: 'Cancelled' }, { isManager: true }, ''],
    [{ locationType: 'field' }, { isManager: true }, ''],
  ])('%o with %o offers %o', (more, context, offered) => {
    const actions = Object.entries(TovrenaDropoff.actions({ ...job, ...more }, context))
    // Joins the names of the offered actions in the order of the returned object, so that order is
    // part of the expectation.
    expect(
      actions
        .filter(([, on]) => on)
        .map(([name]) => name)
        .join(' '),
    ).toBe(offered)
  })

  it('stamps recorded moments on the business clock, with the day unless it is today', () => {
    const recorded = { ...job, status: 'Cancelled', droppedOffAt: at, pickedUpAt: 'soon' }
    const rows = (now: string) => TovrenaDropoff.rows(recorded, 'America/New_York', Date.parse(now))
    // The drop-off at 04:30 UTC is 11:30 PM on March 3 in New York. One minute before midnight
    // there it is still today, and at 05:00 UTC the day has to be added. The unreadable pick-up
    // gives no row, and a cancelled job keeps its record.
    expect(rows('2026-03-04T04:59:00Z')).toEqual([{ key: 'dropped_off', label: 'Dropped off 11:30 PM' }])
    expect(rows('2026-03-04T05:00:00Z')).toEqual([{ key: 'dropped_off', label: 'Dropped off Tue, Mar 3, 11:30 PM' }])
  })
})
