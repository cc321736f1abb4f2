/*
 * Checks how shift time is divided among rates and priced, and which normal rate is named for a
 * person. The table passes shifts and sessions of one day through `hourlyPay` with a normal rate
 * of 20 and compares minutes per rate, the amount and `notSet`. Later tests cover gaps in the
 * lists, the absence of any rate, and `normalRate`.
 */
import { expect, it } from 'vitest'
import * as TovrenaPay from './pay.ts'
import { normalRate } from './pay-hourly.ts'

const t = (time: string) => `2026-11-24T${time}:00.000Z`
/**
 * The key `rate` is left out when no rate is given, because its presence decides: a null rate
 * means "not set", while a missing key falls back to the normal rate.
 */
const span = (from: string, to: string, rate?: number | null) => ({
  start: t(from),
  end: t(to),
  ...(rate === undefined ? {} : { rate }),
})
const session = (job_id: string, from: string, to: string | null, employee_id = 'ann') => ({
  job_id,
  employee_id,
  started_at: t(from),
  ended_at: to && t(to),
})
const jobPay = [
  { job_id: 'at 25', employee_id: 'ann', hourly_rate: '25.00' },
  { job_id: 'at 30', employee_id: 'ann', hourly_rate: 30 },
  { job_id: 'at 18', employee_id: 'ann', hourly_rate: 18 },
  { job_id: 'no rate', employee_id: 'ann', hourly_rate: null },
]
// 08:00 to 17:00 with half an hour of lunch.
const day = [span('12:30', '17:00', 18), span('08:00', '12:00', 18)]

// The day has 240 + 270 = 510 shift minutes. In the first case 120 of them go to the job at 25 and
// 390 stay at 18: 50 + 117 = 167. The open session has no job rate, so it takes nothing.
it.each([
  [
    'a job rate, and an open session without one',
    day,
    [session('no rate', '15:00', null), session('at 25', '09:00', '11:00')],
    [
      [25, 120],
      [18, 390],
    ],
    167,
  ],
  [
    'overlapping sessions, one of them into lunch',
    day,
    [session('at 30', '10:00', '12:30'), session('at 25', '09:00', '11:00')],
    [
      [25, 120],
      [30, 60],
      [18, 330],
    ],
    179,
  ],
  [
    'overlapping shifts, the earlier without a rate',
    [span('08:00', '12:00', null), span('11:00', '14:00', 18)],
    [],
    [
      [null, 240],
      [18, 120],
    ],
    36,
  ],
  ['a job rate equal to the normal one', day, [session('at 18', '09:00', '10:00')], [[18, 510]], 153],
  ['an open session to the end of the shift', day, [session('at 25', '07:00', null)], [[25, 510]], 212.5],
  ['a session that ends before it starts', day, [session('at 25', '11:00', '09:00')], [[18, 510]], 153],
  ['the session of somebody else', day, [session('at 25', '09:00', '11:00', 'bob')], [[18, 510]], 153],
  ['spans without a rate of their own', [span('08:00', '08:10')], [], [[20, 10]], 3.33],
  ['no shift', [], [session('at 25', '09:00', '11:00')], [], 0],
])('%s', (_, spans, sessions, parts, amount) => {
  // Parts are compared in order: job rates by the start of their sessions, then what is left of
  // the shifts.
  const pay = TovrenaPay.hourlyPay(spans, sessions, jobPay, 20, 'ann')
  expect(pay.parts.map(({ rate, minutes }) => [rate, minutes])).toEqual(parts)
  expect(pay.amount).toBe(amount)
  expect(pay.notSet).toBe(parts.some(([rate]) => rate === null))
})

it('passes over gaps in its lists', () => {
  const sessions = [null, session('at 25', '09:00', '11:00')]
  const pay = TovrenaPay.hourlyPay([undefined, ...day, null], sessions, [null, ...jobPay], 20, 'ann')
  // A single row may stand in for a list, as `sessions[1]` does here.
  expect(pay).toEqual(TovrenaPay.hourlyPay(day, sessions[1], jobPay, 20, 'ann'))
})

it('knows no amount when nobody set any rate', () => {
  // With a normal rate, no shift would be worth 0; with none the amount stays unknown. An empty
  // text counts as no rate.
  expect(TovrenaPay.hourlyPay([], [], [], null, 'ann').amount).toBeNull()
  expect(TovrenaPay.hourlyPay([span('08:00', '09:00')], [], [], '', 'ann')).toMatchObject({
    amount: null,
    notSet: true,
  })
})

it('names the normal rate that work was begun with, and today’s before there is any', () => {
  const worked = (hourly_rate: number | null) => [{ ...session('any', '09:00', '11:00'), hourly_rate }]
  const today = { employee_id: 'ann', hourly_rate: 25 }
  // A session without a rate gives null and does not fall through to today's 25, which is used
  // just when the person has no session.
  const named = [worked(20), worked(null), []].map((sessions) => normalRate(sessions, today, 'ann'))
  expect(named).toEqual([20, null, 25])
})
