/*
 * Checks how jobs turn into payment rows, money totals and a collecting order, against a fixed
 * today of Wednesday 11 March 2026. The small builders below make jobs with just the fields these
 * rules read, and the expected numbers depend on which payments fall on which side of a day, week
 * or month boundary.
 */
import { expect, it } from 'vitest'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { byUrgency, moneyFigures, paymentRow } from './payment-rows.ts'

/**
 * Months count from zero, so 2 is March. In this month the 8th is a Sunday and the 9th a Monday,
 * which is what separates the two week starts below.
 */
const TODAY = new Date(2026, 2, 11)
const march = (day: number, hour = 0) => new Date(2026, 2, day, hour)

/**
 * The total doubles as the id, so jobs in one list need different totals wherever ids are
 * compared. A payment without a method or label is a Cash Balance payment.
 */
const job = (total: number, ...payments: [date: Date, amount: number, method?: string, label?: string][]) =>
  ({
    id: String(total),
    total,
    date: march(9),
    customer: { name: 'Ann' },
    payments: payments.map(([date, amount, method = 'Cash', label = 'Balance']) => ({ date, amount, method, label })),
  }) as unknown as JobRecord

it('a row names each method once and the day of the latest payment', () => {
  // The refund on the 8th is later than every payment, yet the row's day stays the 6th. Without
  // the tip, 40 + 70 - 9 = 101 still covers the 100.
  const paid = job(100, [march(4), 40, 'Square'], [march(6), 70], [march(5), 5, 'Square', 'Tip'], [march(8), -9])
  expect(paymentRow(paid, '2026-03-11')).toMatchObject({
    status: 'Paid in Full',
    methods: ['Square', 'Cash'],
    last: march(6),
  })
  // With no payments, the day falls back to the job's own date, the 9th.
  expect(paymentRow(job(100), '2026-03-11')).toMatchObject({ status: 'Unpaid', last: march(9), hasPayments: false })
})

it.each([
  ['mon', 62.2],
  ['sun', 68.2],
] as const)(
  'a week from %s counts through the end of its last day, with tips and without refunds',
  (start, thisWeek) => {
    // From Monday: 50.1 + 20.1 - 10 + 2 = 62.2. From Sunday, the 8 of the 8th comes in and the 2
    // of the 15th drops out: 68.2.
    const jobs = [
      job(
        100,
        [march(8), 8],
        [march(9), 50.1],
        [march(14, 23), 20.1, 'Cash', 'Tip'],
        [march(11), -10, 'Square', 'Refund'],
      ),
      job(30, [march(15, 23), 2, 'Gift card'], [new Date(2026, 1, 28), 4, 'Credit'], [march(16), 1]),
      { ...job(10, [march(1), 0.5, 'Cash', 'Tip']), status: 'Cancelled' },
      { ...job(0), status: 'Completed' },
    ]
    // Tips don't lower what is owed: 100 - 48.1, 30 - 7 and 10 - 0 give 51.9 + 23 + 10 = 84.9. The
    // cancelled job has only a tip, so it is the one pending deposit.
    const all = { collected: 75.7, thisMonth: 71.7, outstanding: 84.9, cancelled: 10, pendingDeposits: 1 }
    const cameInBefore = { collected: 6, thisMonth: 2, thisWeek: start === 'mon' ? 2 : 0 }
    expect(moneyFigures(jobs, TODAY, start)).toEqual({ ...all, thisWeek, cameInBefore })
  },
)

it('the jobs to collect for are those that owe, the nearest first', () => {
  const jobs = [
    { ...job(1), date: march(1) },
    { ...job(2), status: 'Cancelled' },
    { ...job(3), date: march(12) },
    { ...job(4, [march(9), 4]), date: TODAY },
  ]
  // Job 3 is one day away and job 1 ten. Job 4 is paid and job 2 cancelled, so both go behind,
  // still ordered by their distance of zero and two days.
  expect(byUrgency(jobs, TODAY).map(({ id }) => id)).toEqual(['3', '1', '4', '2'])
})
