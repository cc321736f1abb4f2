/*
 * Checks the sums of the Analytics view against small hand-made lists in which nearly every record
 * sits on an edge: the first or last day of a period, a tie, a refund, a cancelled job. Dates are
 * local midnights, and a range's end is the first day no longer in it. Most figures share the
 * `march` range, while periods and the weekly series build their own.
 */
import { describe, expect, it } from 'vitest'
import { dayOfDate } from '../time/days.ts'
import * as TovrenaAnalytics from './analytics.ts'

const date = (month: number, day: number, year = 2026) => new Date(year, month - 1, day)
const days = ({ start, end }: { start: Date; end: Date }) => `${dayOfDate(start)} ${dayOfDate(end)}`

describe('period', () => {
  // Columns are key, today, first weekday, current range and the range compared with. A running
  // period is matched by length: on January 10 ten days have begun, so December 1 to 11. On March
  // 30 thirty days would overrun February, so the end stays at March 1. An unknown key falls back
  // to 30 days.
  it.each([
    ['week', date(3, 8), 'mon', '2026-03-02 2026-03-09', '2026-02-23 2026-03-02'],
    ['week', date(3, 8), 'sun', '2026-03-08 2026-03-15', '2026-03-01 2026-03-02'],
    ['month', date(1, 31), 'mon', '2026-01-01 2026-02-01', '2025-12-01 2026-01-01'],
    ['month', date(1, 10), 'mon', '2026-01-01 2026-02-01', '2025-12-01 2025-12-11'],
    ['month', date(3, 30), 'mon', '2026-03-01 2026-04-01', '2026-02-01 2026-03-01'],
    ['year', date(11, 2), 'mon', '2026-01-01 2027-01-01', '2025-01-01 2025-11-03'],
    ['d90', date(4, 1), 'mon', '2026-01-02 2026-04-02', '2025-10-04 2026-01-02'],
    ['other', date(3, 10), 'mon', '2026-02-09 2026-03-11', '2026-01-10 2026-02-09'],
  ])('%s on %o (%s)', (key, today, weekStart, current, previous) => {
    const range = TovrenaAnalytics.rangeFor(key, today, weekStart)
    expect([days(range), days(TovrenaAnalytics.previousRange(range, today))]).toEqual([current, previous])
  })
})

const march = TovrenaAnalytics.rangeFor('month', date(3, 31), 'mon')
const pay = (amount: number, method: string, day = date(3, 9)) => ({ amount, method, date: day })

it('works out the key figures', () => {
  // Revenue is 100.1 + 50.05, as the April job starts on the excluded end. Collected is 100.1 -
  // 20: gift card and credit payments are left out, and the cash came in April. Ann is new because
  // her February job was cancelled and e-mails match in any case; Bob's February job makes him an
  // earlier customer.
  const jobs = [
    {
      date: date(3, 8),
      status: 'Completed',
      total: 100.1,
      customer: { name: 'Ann', email: 'ANN@x.test' },
      payments: [
        pay(100.1, 'Card'),
        pay(50, 'Gift card'),
        pay(30, 'Credit'),
        pay(-20, 'Card'),
        pay(9, 'Cash', date(4, 1)),
      ],
    },
    { date: date(3, 31), status: 'Completed', total: 50.05, customer: { name: 'Bob' } },
    { date: date(2, 1), status: 'Cancelled', total: 10, customer: { email: 'ann@x.test' } },
    { date: date(2, 1), status: 'Completed', total: 10, customer: { name: 'bob' } },
    { date: date(4, 1), status: 'Completed', total: 10, customer: null },
  ]
  // Only decided proposals count, so 2 of 3 gives 67 and the sent one changes nothing.
  const proposals = ['Accepted', 'Accepted', 'Declined', 'Sent'].map((status) => ({ status, createdDate: date(3, 3) }))
  expect(TovrenaAnalytics.kpis(jobs, proposals, march)).toEqual({
    revenue: 150.15,
    collected: 80.1,
    completed: 2,
    avgTicket: 75.08,
    newCustomers: 1,
    acceptance: 67,
  })
  expect(TovrenaAnalytics.kpis([], [{ status: 'Sent', createdDate: date(3, 3) }], march).acceptance).toBeNull()
  expect(TovrenaAnalytics.paymentsByMethod(jobs, march)).toEqual([{ label: 'Card', value: 80.1 }])
})

it('tells customers apart who share an address or a name', () => {
  // The customer id outranks the shared e-mail and name, so id 1 adds up to 50 + 5 and stays apart
  // from id 2.
  const job = (customerId: string, name: string, amount: number) => ({
    ...{ date: date(3, 9), status: 'Completed', total: amount, customerId, customer: { name, email: 'us@x.test' } },
    payments: [pay(amount, 'Card')],
  })
  const jobs = [job('1', 'Jo Smith', 50), job('2', 'Jo Smith', 70), job('1', 'Jo Smith', 5)]
  expect(TovrenaAnalytics.kpis(jobs, [], march).newCustomers).toBe(2)
  expect(TovrenaAnalytics.topCustomers(jobs, march)).toEqual([
    { label: 'Jo Smith', value: 70 },
    { label: 'Jo Smith', value: 55 },
  ])
})

// A previous value of zero or null has no percentage. Halves round upwards, so -2.5 becomes -2,
// and direction follows the rounded number: 0.4 percent is flat.
it.each([
  [5, 0, null],
  [5, null, null],
  [0, 5, { pct: -100, dir: 'down' }],
  [105, 100, { pct: 5, dir: 'up' }],
  [100.4, 100, { pct: 0, dir: 'flat' }],
  [99.6, 100, { pct: 0, dir: 'flat' }],
  [97.5, 100, { pct: -2, dir: 'down' }],
])('from %o before to %o now', (current, previous, change) => {
  expect(TovrenaAnalytics.delta(current, previous)).toEqual(change)
})

describe('revenue over time', () => {
  const completed = (day: Date, total = 10) => ({ date: day, status: 'Completed', total })
  // Where the clock changes in March, the 31st starts 30 days less an hour after the 1st; day
  // counts are rounded so that it still lands in the last bucket.
  it('is by day for a month, also across a clock change', () => {
    const series = TovrenaAnalytics.revenueSeries([completed(date(3, 8)), completed(date(3, 31), 7)], march, 'mon')
    expect(series).toHaveLength(31)
    expect(series.filter(({ value }) => value).map(({ start, value }) => [start.getDate(), value])).toEqual([
      [8, 10],
      [31, 7],
    ])
  })
  it('is by week for a year, without the days that a first week holds of the year before', () => {
    const year = TovrenaAnalytics.rangeFor('year', date(5, 1), 'mon')
    // January 1, 2026 is a Thursday, so the first week starts on December 29. November 1 is a
    // Sunday and closes the week of October 26.
    const jobs = [completed(date(12, 31, 2025)), completed(date(1, 1)), completed(date(11, 1)), completed(date(11, 2))]
    const series = TovrenaAnalytics.revenueSeries(jobs, year, 'mon')
    expect(series.filter(({ value }) => value).map(({ start }) => dayOfDate(start))).toEqual([
      '2025-12-29',
      '2026-10-26',
      '2026-11-02',
    ])
  })
})

it('folds what does not fit into one last row', () => {
  const pairs = 'hgfedcba'.split('').map((label): [string, number] => [label, 10])
  // The empty label and the negative sum drop out before rows are counted, so eight fit; equal
  // values go by label.
  const labels = (n: number) => TovrenaAnalytics.topN([...pairs, ['', 5], ['z', -1]], n).map(({ label }) => label)
  expect(labels(8)).toEqual(['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h'])
  expect(TovrenaAnalytics.topN(pairs, 7).slice(5)).toEqual([
    { label: 'f', value: 10 },
    { label: 'Other', value: 20, other: true },
  ])
})

it('counts gift cards less refunds, and discounts of live jobs', () => {
  // These two moments lie on either side of local midnight at UTC-4, which the expected 75 depends
  // on.
  const orders = [
    { created_at: '2026-04-01T03:59:00Z', amount: 100, refunded_amount: 25 },
    { created_at: '2026-04-01T04:00:00Z', amount: 100 },
  ]
  const discounted = (status: string) => ({ status, date: date(3, 1), discounts: [{ amount: 5.5 }, { amount: 1 }] })
  expect(TovrenaAnalytics.giftCardSales(orders, march)).toBe(75)
  expect(TovrenaAnalytics.discountsGiven([discounted('Quote'), discounted('Cancelled')], march)).toBe(6.5)
})

// The leading digits go up to 1, 2, 2.5, 5 or 10 times the power of ten: 2600 is 2.6 thousands,
// hence 5000. Zero and less have no logarithm and give 1.
it.each([
  [0, 1],
  [-4, 1],
  [1, 1],
  [1.2, 2],
  [2.3, 2.5],
  [2600, 5000],
  [7000, 10_000],
])('an axis for %o ends at %o', (value, end) => expect(TovrenaAnalytics.niceMax(value)).toBe(end))
