/*
 * Checks estimates from stored row to display: loosely typed rows become bounded lines, lines
 * become totals, and a row's fields together with a given moment decide its state. The moments are
 * passed in, so no result depends on the day the tests run.
 */
import { describe, expect, it } from 'vitest'
import * as TovrenaEstimates from './estimates.ts'

describe('lines', () => {
  it('reads an estimate without lines as one', () => {
    expect(TovrenaEstimates.items({ items: [], service_description: 'Full detail', price: '180' })).toEqual([
      {
        id: 'legacy',
        name: 'Full detail',
        description: '',
        qty: 1,
        price: 180,
        optional: false,
        regular_price: null,
      },
    ])
  })
  it('brings stored values into their bounds', () => {
    // A price below 0 becomes 0, and a quantity is held between 1 and 99. Only real booleans count
    // for optional and taxable. 10.006 rounds to 10.01, which leaves the regular price no higher
    // than the price, so it becomes null. Rows without an id are named by position, even a null
    // row.
    const stored = [
      { id: 7, price: -5, qty: 0, optional: 'yes', service_id: 's', addon_id: 'a', taxable: false },
      { id: 'b', name: 'Wax', price: 10.006, qty: 150, regular_price: 10.01, addon_id: 'a', taxable: 'no' },
      { price: 10, qty: 'x', regular_price: 12, optional: true },
      null,
    ]
    const [first, second, third, fourth] = TovrenaEstimates.items({ items: stored })
    expect(first).toMatchObject({ id: '7', name: 'Service', price: 0, qty: 1, optional: false, taxable: false })
    expect(first).toMatchObject({ service_id: 's' })
    expect(first).not.toHaveProperty('addon_id')
    expect(second).toMatchObject({ price: 10.01, qty: 99, regular_price: null, addon_id: 'a' })
    expect(second).not.toHaveProperty('taxable')
    expect(third).toMatchObject({ id: 'line3', qty: 1, regular_price: 12, optional: true })
    expect(fourth).toMatchObject({ id: 'line4', price: 0 })
  })
  it('totals included lines and extras apart', () => {
    const items = [
      { qty: 2, price: 19.99 },
      { qty: 1, price: 25, optional: true },
    ]
    expect([TovrenaEstimates.includedTotal({ items }), TovrenaEstimates.extrasTotal({ items })]).toEqual([39.98, 25])
    expect(TovrenaEstimates.extrasTotal({ price: 5 })).toBe(0)
  })
  it('take off what a company agreed on, and show what was accepted', () => {
    // The discount is rounded before it is taken off: 3.335 becomes 3.34, and 33.35 − 3.34 =
    // 30.01. Rounding the remainder of 30.015 instead would give 30.02.
    const row = { items: [{ qty: 1, price: 33.35 }], fleet_discount_percent: 10 }
    expect(TovrenaEstimates.includedTotal(row)).toBe(30.01)
    expect(TovrenaEstimates.discountRows(row)).toMatchObject([{ label: 'Fleet discount (10%)', amount: -3.34 }])
    expect(TovrenaEstimates.agreedTotal(row)).toBe(30.01)
    expect(TovrenaEstimates.agreedTotal({ ...row, accepted_total: 52.51 })).toBe(52.51)
  })
})

describe('state', () => {
  const sent = { status: 'Sent', sent_at: '2027-03-01T12:00:00Z', public_token: 't', valid_until: '2027-03-10' }
  // The last valid day counts up to 23:59. An answer outranks expiry, and a row lacking either its
  // token or its sending time is still a draft.
  it.each([
    ['draft', null, 10],
    ['open', sent, 10],
    ['expired', sent, 11],
    ['open', { ...sent, valid_until: null }, 11],
    ['declined', { ...sent, status: 'Declined' }, 11],
    ['accepted', { status: 'Accepted' }, 11],
    ['draft', { ...sent, public_token: null }, 11],
    ['draft', { ...sent, sent_at: null }, 11],
  ])('%s: %o on March %d', (state, row, day) => {
    expect(TovrenaEstimates.state(row, new Date(2027, 2, day, 23, 59))).toBe(state)
  })
  it("goes by the business's midnight, wherever the console is", () => {
    // The two moments lie on either side of midnight at five hours behind UTC, so March 10 ends at
    // 05:00Z on March 11.
    const states = ['2027-03-11T04:59Z', '2027-03-11T05:00Z'].map((at) => TovrenaEstimates.state(sent, new Date(at)))
    expect(states).toEqual(['open', 'expired'])
  })
})

it('shows amounts and dates the same way for every business', () => {
  expect(TovrenaEstimates.money(1234.5)).toBe('$1,234.50')
  // Passed straight to map, dateText also receives the index and the array, so an added second
  // parameter would be filled by them here.
  expect(['2027-03-10', '2027-03-10T12:00:00Z', '', 'soon'].map(TovrenaEstimates.dateText)).toEqual([
    'Mar 10, 2027',
    'Mar 10, 2027',
    '—',
    'soon',
  ])
})
