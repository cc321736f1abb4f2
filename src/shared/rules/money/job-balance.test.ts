/*
 * Checks what a job's payments add up to, what is still due, and the texts and invoice states that
 * follow from it. Most cases build a job from a total and a list of payments, then compare several
 * results at once, because status, balance and invoice state must agree on the same money. Days
 * are fixed texts, so past due does not depend on the clock.
 */
import { describe, expect, it } from 'vitest'
import type { JobInvoice } from '../invoices/invoices-of-job.ts'
import { getInvoiceStatus, invoiceStateOf } from '../invoices/job-invoice.ts'
import { expectedDepositAmount } from './deposit.ts'
import * as balance from './job-balance.ts'

/**
 * A bare number becomes a payment without a label, which counts toward the price; a pair adds a
 * label such as 'Tip', which does not.
 */
const paid = (total: number, ...amounts: (number | [number, string])[]) => ({
  total,
  payments: amounts.map((entry) =>
    typeof entry === 'number' ? { amount: entry } : { amount: entry[0], label: entry[1] },
  ),
})

// The columns are the sum paid, the balance and the status. The cancelled job still has a balance
// of 100, since balanceDue ignores the job's status, yet it reads Refunded because the amount owed
// is 0.
it.each([
  ['a deposit and the rest', paid(284.99, 71.25, 213.74), 284.99, 0, 'Paid in Full'],
  ['a tip on top', paid(284.99, 71.25, 213.74, [20, 'Tip']), 284.99, 0, 'Paid in Full'],
  ['parts whose sum has a binary residue', paid(0.3, 0.1, 0.1, 0.1), 0.3, 0, 'Paid in Full'],
  ['less than half a cent missing', paid(100, 99.996), 100, 0, 'Paid in Full'],
  ['a cent missing', paid(100, 99.99), 99.99, 0.01, 'Deposit Paid'],
  ['nothing due and nothing paid', paid(0), 0, 0, 'Unpaid'],
  ['everything refunded, and nothing due any more', paid(0, 100, [-100, 'Refund']), 0, 0, 'Refunded'],
  ['everything refunded and owed again', paid(100, 100, [-100, 'Refund']), 0, 100, 'Unpaid'],
  [
    'a cancelled job whose deposit went back',
    { ...paid(100, 40, [-40, 'Refund']), status: 'Cancelled' },
    ...([0, 100, 'Refunded'] as const),
  ],
  ['a payment taken back that was no refund', paid(100, 100, [-100, 'Credit']), 0, 100, 'Unpaid'],
  ['a refunded tip', paid(100, [20, 'Tip'], [-20, 'Refund']), -20, 120, 'Unpaid'],
])('%s', (_, job, total, due, status) => {
  expect([balance.totalPaid(job), balance.balanceDue(job), balance.getPaymentStatus(job)]).toEqual([total, due, status])
})

// Missing, negative and unreadable percentages fall back to 25 percent, 71.25 of 284.99, while 0
// is kept as a real choice.
it.each([
  [undefined, 71.25],
  [null, 71.25],
  [0, 0],
  ['10', 28.5],
  [-5, 71.25],
  ['none', 71.25],
])('a deposit of %o percent asks for %o', (deposit_percentage, amount) => {
  expect(expectedDepositAmount({ total: 284.99 }, { deposit_percentage })).toBe(amount)
})

// It is called a deposit only while something is due and no payment has a label other than Deposit
// or Tip; the unlabelled 20 turns the second-to-last case into a plain $60.
it.each([
  [paid(100, [40, 'Deposit'], [5, 'Tip']), "A deposit of $40 was paid. Cancelling doesn't refund it."],
  [paid(100, [100, 'Deposit']), "$100 was paid. Cancelling doesn't refund it."],
  [paid(100, [40, 'Deposit'], 20), "$60 was paid. Cancelling doesn't refund it."],
  [paid(100, [40, 'Deposit'], [-40, 'Refund']), ''],
])('before %j is cancelled: %s', (job, text) => {
  expect(balance.moneyLeftOn(job, (amount) => `$${amount}`)).toBe(text)
})

describe('invoices of a job', () => {
  // Sent and unpaid by default, and due four days before the day used below.
  const invoice = (id: string, more: Partial<JobInvoice> = {}): JobInvoice => ({
    id,
    status: 'Sent',
    dueBy: '2026-03-01',
    finalAmount: 100,
    amountPaid: 0,
    sentAt: '2026-02-01',
    publicToken: 't',
    ...more,
  })
  // Leaves 60 owed, without which no invoice here could be past due.
  const job = (history: JobInvoice[], more = {}) => ({
    ...paid(100, 40),
    invoiceHistory: history,
    ...more,
  })
  const today = '2026-03-05'

  it('is past due as a whole behind a newer paid receipt, but not once cancelled', () => {
    // Histories list the newest invoice first.
    const history = [invoice('new', { status: 'Paid' }), invoice('old')]
    // Null asks for the state of the job as a whole rather than of one invoice.
    expect(invoiceStateOf(job(history), null, today)).toBe('past_due')
    expect(invoiceStateOf(job(history, { status: 'Cancelled' }), history[1], today)).toBe('sent')
    expect(getInvoiceStatus(job(history), today)).toBe('Past due')
  })
  it('reminds of the newest sent invoice alone', () => {
    const history = [invoice('new'), invoice('old')]
    expect(history.map((entry) => invoiceStateOf(job(history), entry, today))).toEqual(['past_due', 'sent'])
    const unsent = [invoice('new', { sentAt: null }), invoice('old')]
    // Passing a copy shows that an invoice is recognized without being the same object. The newer
    // one was never sent, so the older one carries the reminder.
    expect(unsent.map((entry) => invoiceStateOf(job(unsent), { ...entry }, today))).toEqual(['sent', 'past_due'])
  })
  it('is a draft without invoices and paid once the job is', () => {
    expect(invoiceStateOf({ total: 100 }, null, today)).toBe('draft')
    // The later spread replaces total and payments, so the job is settled although its invoice
    // still shows nothing paid.
    expect(getInvoiceStatus({ ...job([invoice('new')]), ...paid(100, 100) }, today)).toBe('Paid')
  })
})
