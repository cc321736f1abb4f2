/*
 * Checks which jobs and events the lists show and in which order, against a fixed today of 10 June
 * 2026. The small builders make records with just the fields that these rules read, and days are
 * given as distances from today. Most cases hand in the business's clock as well, so that the hour
 * of the test run doesn't matter.
 */
import { expect, it } from 'vitest'
import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { type Entry, isFromLastNight, ofTab, ofToday } from './order.ts'

/**
 * Months count from zero, so 5 is June; `day(-1)` is 9 June and `day(30)` is 10 July.
 */
const day = (n: number) => new Date(2026, 5, 10 + n)
const TODAY = day(0)

/**
 * With a total of 0 and no payments nothing is due, unless `more` says otherwise.
 */
const job = (title: string, n: number, time: string, more: Partial<JobRecord> = {}) =>
  ({
    title,
    date: day(n),
    time,
    allDay: false,
    status: 'Confirmed',
    total: 0,
    payments: [],
    ...more,
  }) as unknown as JobRecord
/**
 * An empty time makes it an event of the whole day.
 */
const event = (title: string, first: number, last: number, time: string) =>
  ({ title, date: day(first), endDate: day(last), time, allDay: !time }) as CalendarEvent

const titles = (entries: Entry[]) => entries.map((entry) => ('job' in entry ? entry.job : entry.event).title)

it('today lists jobs and events by time, whole days first', () => {
  const jobs = [
    job('tomorrow', 1, '7:00 AM'),
    job('begun early', 1, '1:00 AM', { status: 'In Progress' }),
    job('nine', 0, '9:00 AM', { status: 'Completed' }),
    job('any time', 0, '6:00 AM', { allDay: true }),
    job('cancelled', 0, '4:00 PM', { status: 'Cancelled' }),
    job('odd', 0, 'late'),
    job('over midnight', -1, '9:00 PM', { status: 'In Progress' }),
    job('never begun', -1, '9:00 PM'),
  ]
  // At 10:00 AM the job "never begun" is 780 minutes past its start, more than the 360 allowed, so
  // it is gone.
  const now = { day: '2026-06-10', minutes: 10 * 60 }
  const events = [
    event('since Monday', -2, 1, '9:00 AM'),
    event('fair', -1, 3, ''),
    event('over', -3, -1, '8:00 AM'),
    event('later', 1, 1, ''),
  ]
  const { entries, ...counts } = ofToday(jobs, events, TODAY, now)
  // "any time" counts as 8:00 AM despite its 6:00 AM. "nine" and "since Monday" share 9:00 AM,
  // where the job goes first. "odd" has no readable time and ends its day.
  const order = ['over midnight', 'fair', 'any time', 'nine', 'since Monday', 'cancelled', 'odd', 'begun early']
  expect(titles(entries)).toEqual(order)
  expect(counts).toEqual({ jobs: 6, completed: 1, remaining: 5 })
})

it('the tabs part the coming week into what is done and what is not', () => {
  // None of these lies before today, so the real clock that `ofTab` falls back on has no say.
  const jobs = [
    job('done', 2, '8:00 AM', { status: 'Completed' }),
    job('last day', 7, '8:00 AM'),
    job('cancelled', 1, '8:00 AM', { status: 'Cancelled' }),
    job('from a notice', 30, '8:00 AM'),
  ]
  const events = [event('meeting', 1, 1, '7:30 AM'), event('over', -1, -1, ''), event('next month', 30, 30, '')]
  // The last day itself belongs to the range, and a cancelled job stays here, as only completed
  // ones move to the other tab.
  expect(titles(ofTab('upcoming', jobs, events, TODAY, day(7)))).toEqual(['meeting', 'cancelled', 'last day'])
  expect(titles(ofTab('completed', jobs, events, TODAY, day(7)))).toEqual(['done'])
})

// Planned for 11:30 PM, a job is 45 minutes late at 12:15 AM and stays; at 8 AM it is 510 minutes
// late and goes. The case with an end time uses the real clock, because that rule compares with
// `Date.now()` and not with the minutes handed in.
it.each([
  ['planned for 11:30 PM, at 12:15 AM', job('', -1, '11:30 PM'), '2026-06-10', 15, true],
  ['planned for 11:30 PM, in the morning', job('', -1, '11:30 PM'), '2026-06-10', 8 * 60, false],
  [
    'due at 11 PM where the business is, while the phone is past midnight',
    job('', -1, '11:00 PM'),
    '2026-06-09',
    1300,
    true,
  ],
  [
    'of any time, on a day that isn’t over where the business is',
    job('', -1, '', { allDay: true }),
    '2026-06-09',
    1300,
    true,
  ],
  [
    'completed last night and not paid',
    job('', -1, '11:00 PM', { status: 'Completed', total: 89 }),
    '2026-06-10',
    49,
    true,
  ],
  ['completed last night and paid', job('', -1, '11:00 PM', { status: 'Completed' }), '2026-06-10', 49, false],
  ['not paid since earlier', job('', -2, '11:00 PM', { status: 'Completed', total: 89 }), '2026-06-10', 49, false],
  [
    'planned until tomorrow, though nobody began yesterday',
    job('', -1, '8:00 AM', { endTime: new Date(Date.now() + 86_400_000).toISOString() }),
    '2026-06-10',
    600,
    true,
  ],
  ['cancelled', job('', -1, '11:30 PM', { status: 'Cancelled' }), '2026-06-10', 15, false],
] as const)('after midnight a job stays: %s', (_, known, day, minutes, stays) => {
  expect(isFromLastNight(known, TODAY, { day, minutes })).toBe(stays)
})
