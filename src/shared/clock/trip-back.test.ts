/*
 * Checks from which job the drive back starts, first among the jobs of a single day and then for a
 * shift that ran past midnight. Both tables rank the jobs by their planned start.
 */
import { expect, it, vi } from 'vitest'
import type { JobRecord } from '../business/records/job.ts'
import { lastFieldJob, plannedStart } from './trip-back.ts'

// Importing trip-back.ts loads the backend module as well; the two functions under test don't need
// its database.
vi.mock('../business/backend.ts', () => ({ BUSINESS_ID: 'demo', db: {} }))

const ME = 'me'
/**
 * Passes each condition of lastFieldJob as it is, so a case overrides just what it is about.
 */
const job = (id: string, time: string, more: Partial<JobRecord> = {}) =>
  ({
    id,
    time,
    date: new Date(2026, 5, 10),
    locationType: 'field',
    status: 'Confirmed',
    assignedEmployeeIds: ['other', ME],
    ...more,
  }) as JobRecord

it.each<[string, JobRecord[], string | undefined]>([
  ['the latest start by the clock', [job('noon', '12:30 PM'), job('late', '1:00 PM'), job('early', '9:00 AM')], 'late'],
  ['the later one of the list at the same time', [job('first', '9:00 AM'), job('second', '9:00 AM')], 'second'],
  ['one without a time', [job('all day', '8:00 AM', { allDay: true }), job('evening', '6:00 PM')], 'all day'],
  ['one with an unreadable time', [job('odd', 'late'), job('evening', '6:00 PM')], 'odd'],
  [
    'none of another place, day or person',
    [
      job('shop', '9:00 AM', { locationType: 'shop' }),
      job('cancelled', '9:00 AM', { status: 'Cancelled' }),
      job('other person', '9:00 AM', { assignedEmployeeIds: ['other'] }),
      job('yesterday', '9:00 AM', { date: new Date(2026, 5, 9) }),
      job('undated', '9:00 AM', { undated: true }),
    ],
    undefined,
  ],
])('the trip back starts at %s', (_, jobs, last) => {
  const day = '2026-06-10'
  // First and last day are the same, so no job is dropped as still to come and the result doesn't
  // depend on the current time.
  expect(lastFieldJob(jobs, ME, { first: day, last: day }, plannedStart)?.id).toBe(last)
})

it.each<[string, Partial<JobRecord>, string]>([
  ['that evening’s', {}, 'evening'],
  ['one begun after midnight', { status: 'Completed' }, 'next day'],
])('whoever clocks out at 2 AM comes from %s job, not from the coming morning’s', (_, more, last) => {
  const next = { date: new Date(2026, 5, 11) }
  const jobs = [
    job('noon', '12:00 PM', { status: 'Completed' }),
    job('evening', '11:00 PM', { status: 'Completed' }),
    job('next day', '3:00 AM', { ...next, ...more }),
    job('morning', '9:00 AM', next),
  ]
  const night = { first: '2026-06-10', last: '2026-06-11' }
  // At 2 AM a confirmed job at 3:00 AM is still to come, so 11:00 PM wins. Once completed it
  // counts, while the confirmed one at 9:00 AM stays out.
  expect(lastFieldJob(jobs, ME, night, plannedStart, new Date(2026, 5, 11, 2).getTime())?.id).toBe(last)
})
