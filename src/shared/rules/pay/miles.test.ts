/*
 * Checks the text for minutes, one person's week of driving, and the company's log with its totals
 * and CSV. `omw` builds an announced drive of 20 minutes and 10 miles, and the tests override what
 * their case turns on. In the weekly test the ids say why a job does or does not end up in
 * `missingOmw`; the log tests feed the rows of `companyLog` on to `totals` and `logCsv`.
 */
import { describe, expect, it } from 'vitest'
import { JOB_SOURCE } from '../jobs/job-source.ts'
import { weekOf } from './hours.ts'
import * as TovrenaMiles from './miles.ts'

// Rounding comes before the split into hours: 59.5 becomes 60 and reads 1:00, not 0:60.
it.each([
  [125, '2:05'],
  [59.5, '1:00'],
  [-3, '0:00'],
  [undefined, '0:00'],
  [1500, '25:00'],
])('%o minutes read %s', (minutes, text) => expect(TovrenaMiles.hm(minutes)).toBe(text))

const omw = (job_id: string, day: string, more: TovrenaMiles.Drive = {}): TovrenaMiles.Drive => ({
  employee_id: 'ann',
  job_id,
  kind: 'omw',
  day,
  sent_at: `${day}T12:00:00Z`,
  minutes: 20,
  miles: 10,
  ...more,
})

it('adds up a week of driving and lists completed field jobs that nobody announced', () => {
  const job = (id: string, more = {}) => ({
    id,
    job_number: id,
    assigned_employee_ids: ['ann', 'bob'],
    service_date: '2026-11-24',
    status: 'Completed',
    ...more,
  })
  const legs = [
    omw('evening before', '2026-11-23', { miles: 12.4 }),
    omw('two days before', '2026-11-22'),
    omw('by a co-worker', '2026-11-24', { employee_id: 'bob' }),
    omw('x', '2026-11-29', { miles: '7.5' }),
    { ...omw('way back only', '2026-11-24', { miles: null }), kind: 'return' },
  ]
  const jobs = [
    job('evening before'),
    job('two days before'),
    job('by a co-worker'),
    job('way back only'),
    job('at the shop', { location_type: 'shop' }),
    job('imported', { source: JOB_SOURCE.imported }),
    job('running', { status: 'In Progress' }),
    job('of others', { assigned_employee_ids: ['bob'] }),
  ]
  // Ann's own legs of 23, 24 and 29 November count: 3 × 20 minutes, 12.4 + 7.5 miles, and one
  // without miles. Bob's drive adds nothing to her sums but still covers its job.
  expect(TovrenaMiles.week(legs, jobs, 'ann', weekOf('2026-11-24'))).toEqual({
    driveMinutes: 60,
    miles: 19.9,
    legs: 3,
    noLocation: 1,
    missingOmw: ['two days before', 'way back only'],
  })
})

describe('company log', () => {
  const day = '2026-11-24'
  const jobs = { j1: { job_number: 81, customer_name: 'Cruz, "Jo"', address: '1 Main St' } }

  it('holds a shared trip once, with the start of whoever announced it first', () => {
    // Bob's 13:00 beats Ann's 13:05, so her 99 miles are dropped; the total is his 10 plus 10 for
    // the way back on the 23rd. The drive of the 30th is out of range.
    const legs = [
      omw('j1', day, { sent_at: `${day}T13:05:00Z`, miles: 99 }),
      omw('j1', day, { employee_id: 'bob', sent_at: `${day}T13:00:00Z`, from_lat: 40.7128, from_lng: -74.006 }),
      omw('j9', '2026-11-30', { sent_at: '2026-11-30T08:00:00Z' }),
      { ...omw('gone', day, { sent_at: `${day}T18:00:00Z`, miles: null }), kind: 'return', to_text: 'Shop' },
      { ...omw('j1', '2026-11-23'), kind: 'return' },
    ]
    const log = TovrenaMiles.companyLog(legs, jobs, '2026-11-23', day)
    expect(log.map(({ from, to, purpose }) => [from, to, purpose])).toEqual([
      ['1 Main St', '1 Main St', 'Job #081 · Cruz, "Jo" · back to the shop'],
      ['40.71, -74.01', '1 Main St', 'Job #081 · Cruz, "Jo"'],
      ['Last job', 'Shop', 'Job · back to the shop'],
    ])
    expect(TovrenaMiles.totals(log)).toEqual({ miles: 20, trips: 3 })
    expect(TovrenaMiles.logCsv(log).split('\n')[2]).toBe(
      '2026-11-24,"40.71, -74.01",1 Main St,"Job #081 · Cruz, ""Jo""",10.0',
    )
    expect(TovrenaMiles.logCsv(log).split('\n')[3]).toBe('2026-11-24,Last job,Shop,Job · back to the shop,')
  })

  it('disarms a start south of the equator, which begins with a minus', () => {
    // A spreadsheet may take a cell with a leading minus for a formula; the apostrophe keeps it
    // text.
    const log = TovrenaMiles.companyLog([omw('x', day, { from_lat: -33.9, from_lng: 151.2 })], {}, day, day)
    expect(TovrenaMiles.logCsv(log)).toContain('"\'-33.90, 151.20"')
    expect(TovrenaMiles.logCsv([])).toBe('Date,From,To,Business purpose,Miles')
  })

  // 30 miles in 20 minutes make 90 an hour, above the limit of 80. Without minutes there is no
  // speed, and more than one mile is enough.
  it.each([
    [30, 20, true],
    [30, 30, false],
    [2, 0, true],
    [1, null, false],
    [0, 0, false],
    [null, 0, false],
  ])('%o miles in %o minutes need a check: %o', (miles, minutes, check) => {
    expect(TovrenaMiles.companyLog([omw('x', day, { miles, minutes })], {}, day, day)[0]?.check).toBe(check)
  })
})
