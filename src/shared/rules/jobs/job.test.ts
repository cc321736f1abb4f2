/*
 * Exercises the helpers of a job page and customer profile with plain values: progress steps,
 * money, durations, names and contact links. Helpers are called directly and no case leaves state
 * behind, so their order does not matter. Expected dates are built from local parts, like the day
 * passed in, so both sides read the same clock.
 */
import { describe, expect, it } from 'vitest'
import { stageSteps } from '../customers/stage.ts'
import * as TovrenaJob from './job.ts'

describe('status steps', () => {
  it.each([
    ['', 'current todo todo todo'],
    ['Pending', 'current todo todo todo'],
    ['Lost', 'current todo todo todo'],
    ['In Progress', 'done done current todo'],
    ['Completed', 'done done done current'],
    ['Cancelled', 'todo todo todo todo'],
  ])('of %o: %s', (status, states) => {
    const { cancelled, steps } = TovrenaJob.stepState(status)
    expect(steps.map((step) => step.state).join(' ')).toBe(states)
    expect(cancelled).toBe(status === 'Cancelled')
  })
  it('mark only the given customer stage', () => {
    const states = (stage: string) => stageSteps(stage).map((step) => step.state)
    expect(states('contacted')).toEqual(['todo', 'todo', 'current', 'todo'])
    expect(states('vip')).toEqual(['todo', 'todo', 'todo', 'todo'])
  })
})

describe('job money', () => {
  const job = { service: 'Full Detail', subtotal: 150 }
  it.each([
    ['plain add-on names leave a gap', ['Wax'], 40, ['Full Detail 150', 'Wax 0', 'Add-ons 40']],
    ['priced add-ons may exceed the total', [{ name: 'Wax', price: 40 }], 30, ['Full Detail 150', 'Wax 40']],
  ])('%s', (_, addons, addonsTotal, rows) => {
    const money = TovrenaJob.lineItems({ ...job, addons, addonsTotal })
    expect(money.rows.map((row) => `${row.name} ${row.total}`)).toEqual(rows)
    // Both cases reach 190 differently: 150 plus the add-ons total of 40, shown as a row of its
    // own because Wax has no price, or 150 plus the priced Wax of 40, where the lower total of 30
    // must not yield a negative row.
    expect(money.subtotal).toBe(190)
  })
  it('leaves tips out of what was paid and counts refunds', () => {
    const payments = [
      { label: 'Deposit', amount: 50 },
      { label: 'Tip', amount: 20 },
      { label: 'Refund', amount: -10 },
    ]
    // The deposit of 50 less the refund of 10 gives 40 paid, and the tip of 20 stays out. Against
    // a total of 30 that is 10 too much, which reads as 0 due.
    expect(TovrenaJob.lineItems({ total: 100, payments })).toMatchObject({ paid: 40, due: 60 })
    expect(TovrenaJob.lineItems({ total: 30, payments })).toMatchObject({ paid: 40, due: 0 })
  })
  it('carries discounts and a price adjustment along', () => {
    const money = TovrenaJob.lineItems({
      discounts: [
        { id: 'd', name: 'Spring', amount: '10.10', created_by: 'Ann' },
        { id: 'e', amount: 0.2 },
      ],
      priceOverride: { originalTotal: 190 },
    })
    expect(money.discounts[0]).toMatchObject({ amount: 10.1, createdBy: 'Ann' })
    // Adding 10.1 and 0.2 in floating point gives 10.299999999999999, so the sum has to be rounded
    // to cents to equal 10.3.
    expect(money).toMatchObject({ discountTotal: 10.3, override: { reason: '', original: 190 } })
  })
  it('sums what a customer owes over live jobs', () => {
    const jobs = [
      { status: 'Cancelled', due: 99 },
      { status: 'Completed', due: -5 },
      { status: '', due: 10.1 },
    ]
    // The cancelled 99 is skipped altogether, while the overpaid job still counts as one of the
    // two but must not lower the debt by its 5.
    expect(TovrenaJob.customerMoney(jobs, (job) => job.due)).toEqual({ jobs: 2, due: 10.1 })
  })
})

it.each([
  [45, '45 min'],
  [60, '1 hour'],
  [120, '2 hours'],
  [89.6, '1 h 30 min'],
  [0, ''],
  [-5, ''],
  ['soon', ''],
])('a duration of %o reads %o', (minutes, text) => expect(TovrenaJob.formatDuration(minutes)).toBe(text))

it.each([
  ['10:30 AM', 90, new Date(2026, 0, 5, 12, 0)],
  ['9:00 PM', 240, new Date(2026, 0, 6, 1, 0)],
  ['12:15 AM', 15, new Date(2026, 0, 5, 0, 30)],
  ['10:30', 90, null],
  ['10:30 AM', 0, null],
])('from %s for %d minutes', (label, minutes, end) => {
  // 9:00 PM is minute 1260, and 240 more make 1500, which is 1:00 AM of the next day. A label
  // without AM or PM, or a length of zero, has no end.
  expect(TovrenaJob.endTime(new Date(2026, 0, 5), label, minutes)).toEqual(end)
})

it.each([
  ['  mary ann smith ', 'mary', 'MS'],
  ['cher', 'cher', 'C'],
  ['欧阳美丽 (Meili)', '欧阳美丽', '欧M'],
  ['', '', '?'],
  [null, '', '?'],
])('names %o', (name, first, initials) => {
  expect([TovrenaJob.firstName(name), TovrenaJob.initials(name)]).toEqual([first, initials])
})

it.each([
  [
    { customer: { name: 'Jo Lee' }, address: ' 1 Main St ' },
    '',
    "Hi Jo, this is your detailer. We're on our way to 1 Main St.",
  ],
  [{}, ' Shine ', "Hi, this is Shine. We're on our way."],
])('on my way: %o', (job, business, text) => expect(TovrenaJob.onMyWayText(job, business)).toBe(text))

it('links phones by their digits and encodes the message', () => {
  expect(TovrenaJob.telHref('+1 (555) 010-0199')).toBe('tel:+15550100199')
  // Digits of an extension must not run into the number, which would then dial somewhere else.
  for (const extension of ['ext. 12', 'x12', '#12', ', 12'])
    expect(TovrenaJob.telHref(`555 010-0199 ${extension}`)).toBe('tel:5550100199')
  expect(TovrenaJob.smsHref('555 0100', 'A & B')).toBe('sms:5550100?&body=A%20%26%20B')
  expect([TovrenaJob.telHref('n/a'), TovrenaJob.smsHref('', 'x')]).toEqual([null, null])
})
