/*
 * Runs payNotSet on one fixed week, Monday 2026-11-23 to Sunday 2026-11-29, and compares what is
 * still open as short strings. One table varies a completed job with a tip, the other varies
 * shifts together with the places where an hourly rate may be found. Expected lists are compared
 * in order, so they also fix the order in which items come out.
 */
import { describe, expect, it } from 'vitest'
import { JOB_SOURCE } from '../jobs/job-source.ts'
import * as TovrenaPay from './pay.ts'

const week = TovrenaPay.weekOf('2026-11-24')
/**
 * Absent fields are dropped before joining, so an item of a job reads "tip j1 bob" and one of a
 * shift "estimate bob 2026-11-24".
 */
const open = (rows: TovrenaPay.PayWeekRows) =>
  TovrenaPay.payNotSet(week, rows).map((item) =>
    [item.type, item.job_id, item.employee_id, item.entry_day, item.reason].filter(Boolean).join(' '),
  )

describe('jobs', () => {
  // The team is listed out of alphabetical order on purpose: commission items follow this order,
  // while tip items come sorted by id.
  const job = {
    id: 'j1',
    status: 'Completed',
    service_date: '2026-11-24',
    assigned_employee_ids: ['bob', 'ann'],
    tip_mode: 'custom',
  }
  const tips = { job_id: 'j1', amount: 10 }
  // A percent of 0 and one given as text both count as set, so these rows leave no commission
  // open.
  const paid = (ann: number | null, bob: number | null) => [
    { job_id: 'j1', employee_id: 'ann', commission_pct: 0, tip_amount: ann },
    { job_id: 'j1', employee_id: 'bob', commission_pct: '5', tip_amount: bob },
  ]
  const tipsOpen = ['tip j1 ann', 'tip j1 bob']
  // Custom shares of 6 and 4 make up the tip of 10, while 6 and 3 put the whole team in question.
  // With one share missing, only that person is named and the sum isn't judged.
  it.each([
    ['custom tips that add up', job, paid(6, 4), []],
    ['custom tips that do not', job, paid(6, 3), tipsOpen.map((item) => `${item} custom tips don't match`)],
    ['one custom tip missing', job, paid(6, null), ['tip j1 bob']],
    ['no way to split chosen', { ...job, tip_mode: null }, paid(null, null), tipsOpen],
    ['no percents', { ...job, tip_mode: 'equal' }, [], ['commission j1 bob', 'commission j1 ann']],
    ['a seller', { ...job, sold_by_ids: ['cy'] }, paid(6, 4), ['sale j1 cy']],
    ['a running job', { ...job, status: 'In Progress' }, [], []],
    ['an imported job', { ...job, source: JOB_SOURCE.imported }, [], []],
    ['a job of another week', { ...job, service_date: '2026-11-30' }, [], []],
  ])('%s', (_, jobs, jobPay, items) => expect(open({ jobs, jobPay, tips })).toEqual(items))

  it('asks for no split when nobody tipped', () => {
    expect(open({ jobs: { ...job, tip_mode: null }, jobPay: paid(null, null) })).toEqual([])
  })
})

describe('shifts', () => {
  // The rate column is there but blank, so a current rate doesn't fill it; it only shows that the
  // person is paid by the hour.
  const shift = (employee_id: string, more = {}) => ({
    employee_id,
    clock_in: '2026-11-24T13:00:00Z',
    hourly_rate: null as number | null,
    ...more,
  })
  const running = { id: 'j1', status: 'In Progress', service_date: '2026-11-25' }
  const jobPay = { job_id: 'j1', employee_id: 'ann', hourly_rate: 25 }
  // Bob's unapproved estimate is reported as such and never reaches the rate check. Ann's approved
  // one counts as a normal shift with a blank rate, hence "rate ann". The estimate of 2026-11-30
  // falls after the week.
  it.each([
    ['not paid by the hour', { entries: shift('ann') }, []],
    ['with a current rate', { entries: shift('ann'), employeePay: { hourly_rate: 18 } }, ['rate ann']],
    ['with a rate on another shift', { entries: [shift('ann'), shift('ann', { hourly_rate: 18 })] }, ['rate ann']],
    ['with a rate on a job', { entries: shift('ann'), jobs: running, jobPay }, ['rate ann']],
    [
      'with a rate on a cancelled job',
      { entries: shift('ann'), jobs: { ...running, status: 'Cancelled' }, jobPay },
      [],
    ],
    ['imported', { entries: shift('ann', { source: 'import', estimated: true }), employeePay: { hourly_rate: 1 } }, []],
    [
      'estimated, and days without a shift',
      {
        entries: [shift('bob', { estimated: true }), shift('ann', { estimated: true, approved_at: 'x' })],
        estimates: [
          { day: '2026-11-25', employee_id: 'ann' },
          { day: '2026-11-30', employee_id: 'ann' },
        ],
        employeePay: { hourly_rate: 18 },
      },
      ['estimate bob 2026-11-24', 'estimate ann 2026-11-25', 'rate ann'],
    ],
  ])('%s', (_, rows, items) => expect(open(rows)).toEqual(items))
})
