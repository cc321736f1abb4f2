/*
 * Checks how the measured time of a job is shared among its services and then averaged over jobs.
 * Each table row goes through the same body, once as a finished job and once as a cancelled one.
 * The last test covers the averaging, which a single job can't show.
 */
import { expect, it } from 'vitest'
import { serviceDurations } from './service-time.ts'

const job = { id: 'j1', status: 'Completed' }
const session = (from: string, to: string | null, job_id = 'j1') => ({
  job_id,
  started_at: `2026-11-24T${from}:00Z`,
  ended_at: to && `2026-11-24T${to}:00Z`,
})
const line = (service_id: string, duration_minutes: number | null, more = {}) => ({
  job_id: 'j1',
  kind: 'service',
  service_id,
  name: service_id,
  duration_minutes,
  ...more,
})

// With 120 minutes on the job and 60 and 2 × 15 set, the shares are 80 and 40. A service without a
// duration takes what is left, 150 - 60 = 90; if nothing is left, it weighs as much as the average
// set one, so 50 minutes split into 25 and 25.
it.each([
  [
    'two people at one service',
    [session('09:00', '10:30'), session('09:15', '11:00')],
    [line('a', 60)],
    [['a', 120, 60]],
  ],
  [
    'time left for the open one',
    [session('09:00', '11:30')],
    [line('a', 60), line('b', null)],
    [
      ['a', 60, 60],
      ['b', 90, null],
    ],
  ],
  [
    'no time left for it',
    [session('09:00', '09:50')],
    [line('a', 60), line('b', null)],
    [
      ['a', 25, 60],
      ['b', 25, null],
    ],
  ],
  [
    'in proportion',
    [session('09:00', '11:00')],
    [line('a', 60), line('b', 15, { qty: 2 })],
    [
      ['a', 80, 60],
      ['b', 40, 30],
    ],
  ],
  [
    'nothing set',
    [session('09:00', '11:00')],
    [line('b', 0), line('a', null)],
    [
      ['a', 60, null],
      ['b', 60, null],
    ],
  ],
  ['one service on two lines', [session('09:00', '11:00')], [line('a', 30), line('a', 30)], [['a', 120, 60]]],
  ['add-ons', [session('09:00', '11:00')], [line('a', 30), line('b', 30, { kind: 'addon' })], [['a', 120, 30]]],
  ['somebody still at it', [session('09:00', '11:00'), session('09:00', null)], [line('a', 60)], []],
])('%s', (_, sessions, items, expected) => {
  const found = serviceDurations(sessions, job, items)
  expect(found.map((service) => [service.service_id, service.avgMinutes, service.configuredMinutes])).toEqual(expected)
  expect(serviceDurations(sessions, { ...job, status: 'Cancelled' }, items)).toEqual([])
})

it('averages over jobs', () => {
  // The jobs took 60 and 91 minutes; their mean of 75.5 rounds to 76.
  const sessions = [session('09:00', '10:00'), session('09:00', '10:31', 'j2')]
  // The missing duration is left out of the configured mean, which stays 60 and doesn't drop to
  // 30.
  const items = [line('a', 60), line('a', null, { job_id: 'j2', name: 'renamed' })]
  expect(serviceDurations(sessions, [job, { id: 'j2' }], items)).toEqual([
    { service_id: 'a', name: 'a', jobs: 2, avgMinutes: 76, configuredMinutes: 60 },
  ])
})
