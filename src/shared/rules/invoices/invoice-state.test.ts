/*
 * Checks state, amount due and days past due of one invoice together, since all three have to
 * agree for the same day and job balance.
 */
import { afterEach, expect, it, vi } from 'vitest'
import * as TovrenaInvoiceState from './invoice-state.ts'

const open = { status: 'Sent', due_by: '2026-11-10T00:00:00', final_amount: '100', amount_paid: 50 }

afterEach(() => vi.useRealTimers())

// The due day itself still counts as in time; the day after is the first one past due. A job
// balance of 20 lowers the 50 due, NaN is ignored, and -5 ends at 0. 99.996 paid rounds to 100.00,
// so nothing is left to be late.
it.each([
  ['paid', 0, null, { ...open, status: 'Paid' }, '2026-12-01', undefined],
  ['refunded', 50, null, { ...open, status: 'Refunded' }, '2026-12-01', undefined],
  ['draft', 50, null, { ...open, status: 'Draft' }, '2026-12-01', undefined],
  ['sent', 50, null, open, '2026-11-10', undefined],
  ['past_due', 50, 1, open, '2026-11-11', undefined],
  ['past_due', 20, 22, open, '2026-12-02', 20],
  ['past_due', 50, 1, open, '2026-11-11', Number.NaN],
  ['sent', 0, null, open, '2026-12-01', 0],
  ['sent', 0, null, open, '2026-12-01', -5],
  ['sent', 0, null, { ...open, amount_paid: 99.996 }, '2026-12-01', undefined],
  ['sent', 50, null, { ...open, due_by: null }, '2026-12-01', undefined],
])('%s with %d due, %o days past due: %o on %s, job balance %o', (state, due, days, invoice, today, balance) => {
  expect(TovrenaInvoiceState.state(invoice, today, balance)).toBe(state)
  expect(TovrenaInvoiceState.amountDue(invoice, balance)).toBe(due)
  expect(TovrenaInvoiceState.daysPastDue(invoice, today, balance)).toBe(days)
})

// At 03:00 UTC it is still the evening of November 10 for the business, the due day; by 05:00 its
// next day has begun.
it('takes the day of the business, not of the device', () => {
  vi.useFakeTimers({ now: Date.parse('2026-11-11T03:00:00Z') })
  expect(TovrenaInvoiceState.state(open)).toBe('sent')
  vi.setSystemTime(Date.parse('2026-11-11T05:00:00Z'))
  expect(TovrenaInvoiceState.daysPastDue(open)).toBe(1)
})

// "constructor" would be found on a plain object through its prototype, but not in a Map.
it('labels only its own states', () => {
  expect(['past_due', 'constructor', null].map(TovrenaInvoiceState.label)).toEqual(['Past due', '', ''])
})
