/*
 * Checks cent rounding, commissions, tips and shared driving with small jobs whose sums can be
 * done by hand. `job` gives a completed job `j1` with Ann alone on it, and `lines` gives priced
 * lines that belong to that job; the cases override what they need. Most expectations pair a
 * number with the rule that produced it, so a changed order of precedence shows up as a changed
 * `reason` or percent.
 */
import { describe, expect, it } from 'vitest'
import { roundDecimal } from '../values/cents.ts'
import * as TovrenaPay from './pay.ts'
import type { PaidJob } from './pay-rows.ts'

const job = (more: Partial<PaidJob> = {}): PaidJob => ({
  id: 'j1',
  status: 'Completed',
  service_date: '2026-11-24',
  assigned_employee_ids: ['ann'],
  ...more,
})
const lines = (...rows: [price: number, pct?: number | null][]) =>
  rows.map(([unit_price, commission_pct], index) => ({ id: `l${index}`, job_id: 'j1', unit_price, commission_pct }))

// Halves go up, also below zero, so -0.125 becomes -0.12. 1.005 has to round as the decimal it is
// written as, although its binary value lies slightly below.
it.each([
  [1.005, 1.01],
  [2.675, 2.68],
  [0.125, 0.13],
  [-0.125, -0.12],
  [-1.005, -1],
])('%d in cents is %d', (amount, rounded) => expect(roundDecimal(amount)).toBe(rounded))

describe('commission for doing a job', () => {
  const two = job({ assigned_employee_ids: ['ann', 'bob'] })
  const session = (pct: number | null, started_at: string, more = {}) => ({
    job_id: 'j1',
    employee_id: 'ann',
    commission_pct: pct,
    started_at,
    ...more,
  })
  // The order of the list does not matter, the start does: the session at 13 has no percent and is
  // passed over, so the 12 from 14 wins over the 15 from 15.
  const sessions = [session(15, '2026-11-24T15'), session(12, '2026-11-24T14'), session(null, '2026-11-24T13')]
  const current = { commission_pct: '10.00' }
  const jobPay = [{ job_id: 'j1', employee_id: 'ann', commission_pct: '8' }]
  // 240 less 30 leaves 210, spread 2:1 over lines of 200 and 100 as 140 and 70. At 10 and 20
  // percent each pays 14, together 28.
  const discounted = job({ price_override: '240', discount_total: 30 })
  // A percent kept with the job replaces today's, even when it is null: then nothing is earned,
  // though the current percent is 10.
  const then = (commission_pct: number | null) => [{ employee_id: 'ann', commission_pct }]
  const imported = [session(9, '2026-11-24T14', { source: 'import' }), 'bob']
  // Amount, percent and reason come last in each row. The percent is null when lines used
  // different ones, as in the mixed case: 200 at 20 plus 100 at the usual 10 make 50. With two
  // people on the job neither the line's percent nor the usual one applies. A session on `j2` puts
  // nobody on `j1`.
  it.each([
    ['nobody on the job', job({ assigned_employee_ids: [] }), [], null, null, null, 'not assigned'],
    ['lines with their own percents', discounted, lines([200, 10], [100, 20]), null, 28, null, 'service'],
    ['some lines with their own', job(), lines([200, 20], [100]), null, 50, null, 'mixed'],
    ['the percent at the first session', job(), lines([200]), sessions, 24, 12, 'session'],
    ['the current percent', job(), lines([200], [0.05]), null, 20.01, 10, 'employee'],
    ['the percent at completion', job({ job_commissions: then(7) }), lines([200]), null, 14, 7, 'employee'],
    ['no percent at completion', job({ job_commissions: then(null) }), lines([200]), null, null, null, 'none'],
    ['an assignment that names nobody', job(), lines([200]), [null, 'ann'], 20, 10, 'employee'],
    ['a job without lines', job({ total: 130, tax_total: 20, fees_total: 10 }), [], null, 10, 10, 'employee'],
    ['more discount than price', job({ discount_total: 500 }), lines([200]), null, 0, 10, 'employee'],
    ['two people, nothing set', two, lines([200, 10]), null, null, null, 'not set'],
    ['two people, imported work', two, lines([200]), imported, 18, 9, 'imported'],
    ['a session on another job', two, lines([200]), [session(9, '1', { job_id: 'j2' })], null, null, 'not assigned'],
  ])('%s', (_, subject, items, people, amount, pct, reason) =>
    expect(TovrenaPay.jobCommission(subject, items, people, null, current, 'ann')).toEqual({ amount, pct, reason }),
  )

  it('takes the percent set for the person on this job before any other', () => {
    // Ann's 8 percent beats the 50 on the line: 200 at 8 percent is 16. Bob has no row of his own,
    // and as two people share the job, his stays open.
    const of = (employee: string) => TovrenaPay.jobCommission(two, lines([200, 50]), null, jobPay, current, employee)
    expect(of('ann')).toEqual({ amount: 16, pct: 8, reason: 'job' })
    expect(of('bob').reason).toBe('not set')
  })

  it('is null, not zero, when no percent exists anywhere', () => {
    expect(TovrenaPay.jobCommission(job(), lines([200]), null, null, null, 'ann')).toEqual({
      amount: null,
      pct: null,
      reason: 'none',
    })
  })
})

it('spreads a price set by hand over the lines, evenly when they are free', () => {
  const parts = (items: ReturnType<typeof lines>, more: Partial<PaidJob>) =>
    TovrenaPay.commissionBase(job(more), items).lines.map((line) => line.amount)
  // Discounts come off the price set by hand, not off the sum of the lines. Free lines have no
  // proportions to go by, and dividing by their sum of 0 must be avoided.
  expect(parts(lines([200], [100]), { price_override: 240, discount_total: 30 })).toEqual([140, 70])
  expect(parts(lines([0], [0]), { price_override: 300 })).toEqual([150, 150])
})

it('pays each seller their own percent of the whole job', () => {
  const sold = job({ sold_by_ids: ['ann', 'bob', 'cy'] })
  const pay = [
    { job_id: 'j1', employee_id: 'ann', sale_commission_pct: 5 },
    { job_id: 'j1', employee_id: 'bob', sale_commission_pct: '3' },
    { job_id: 'j1', employee_id: 'dee', sale_commission_pct: 3 },
  ]
  const of = (id: string) => TovrenaPay.saleCommission(sold, lines([200]), pay, id)
  // Both conditions are needed: Cy is a seller without a percent, Dee has a percent but is no
  // seller, and both get null. The base of 200 is not divided between Ann and Bob.
  expect(['ann', 'bob', 'cy', 'dee'].map(of)).toEqual([10, 6, null, null])
})

describe('tips', () => {
  const pay = [
    { job_id: 'j1', employee_id: 'a', tip_amount: '6.00' },
    { job_id: 'j1', employee_id: 'b', tip_amount: null },
  ]
  // 1000 cents among three are 333 each with one left, which goes to the first id in sorted order,
  // not in list order. For -100 cents the floor is -34 and two cents are left over, so the shares
  // still add up to -1. One person alone gets the whole total, whatever the mode and their own tip
  // amount.
  it.each([
    ['equal', 10, ['c', 'a', 'b'], { a: 3.34, b: 3.33, c: 3.33 }],
    ['equal', 0.05, ['z', 'y'], { y: 0.03, z: 0.02 }],
    ['equal', -1, ['a', 'b', 'c'], { a: -0.33, b: -0.33, c: -0.34 }],
    [null, 10, ['a', 'b'], { a: null, b: null }],
    [null, 0, ['a', 'b'], { a: 0, b: 0 }],
    ['custom', 10, ['a'], { a: 10 }],
    ['custom', 10, ['a', 'b'], { a: 6, b: null }],
    ['equal', 10, [], {}],
  ])('split %o: %d among %o', (tip_mode, amount, people, shares) => {
    // The 99 belongs to another job and must not enter any share.
    const tips = [
      { job_id: 'j1', amount },
      { job_id: 'j2', amount: 99 },
    ]
    const subject = job({ tip_mode, assigned_employee_ids: people })
    expect(TovrenaPay.tipShares(subject, tips, null, pay)).toEqual(shares)
  })
})

it('shares the drive of whoever announced it first among those who rode along', () => {
  // The last digit of the minutes sets the hour of sending: 25 is sent at 15, 20 at 10. That
  // decides whose drive came first.
  const leg = (employee_id: string, job_id: string, minutes: number, more = {}) => ({
    employee_id,
    job_id,
    kind: 'omw',
    day: '2026-11-24',
    sent_at: `2026-11-24T1${minutes % 10}`,
    minutes,
    ...more,
  })
  const legs = [
    leg('bob', 'together', 25),
    leg('cy', 'together', 20),
    leg('dee', 'together', 10),
    leg('bob', 'own', 30),
    leg('ann', 'own', 15),
    leg('ann', 'cancelled', 5),
    leg('bob', 'cancelled too', 40),
    leg('ann', 'own', 7, { kind: 'return' }),
    leg('ann', 'last week', 50, { day: '2026-11-22' }),
  ]
  const team = { assigned_employee_ids: ['ann', 'bob', 'cy'] }
  // The job `cancelled` is missing from this list, yet Ann's own drive to it counts, since own
  // drives are not checked against jobs. For `cancelled too` she would have to ride along, and a
  // cancelled job gives no shared drive.
  const jobs = [
    job({ id: 'together', ...team }),
    job({ id: 'own', ...team }),
    job({ id: 'cancelled too', status: 'Cancelled', ...team }),
  ]
  const driving = TovrenaPay.sharedDriving(legs, jobs, 'ann', TovrenaPay.weekOf('2026-11-24'))
  // 15 + 5 + 7 of her own and 20 shared. Cy's drive is taken for `together` because it was sent
  // before Bob's, and Dee is not on the team. For `own` she announced a drive herself, so Bob's 30
  // minutes are not added.
  expect(driving.minutes).toBe(47)
  expect(driving.legs.map((own) => [own.job_id, own.minutes, own.shared])).toEqual([
    ['own', 15, false],
    ['cancelled', 5, false],
    ['own', 7, false],
    ['together', 20, true],
  ])
})
