/*
 * Checks which invoice of a job can still be paid, which one is shown as its document, and which
 * receipt belongs to a payment. The cases differ in what was paid and in the invoices of the
 * history.
 */
import { expect, it } from 'vitest'
import { documentOf, invoiceToPay, type JobInvoice, receiptOf } from './invoices-of-job.ts'

const asked = (id: string, more: JobInvoice = {}): JobInvoice => ({
  id,
  status: 'Sent',
  finalAmount: 165.09,
  amountPaid: 0,
  sentAt: 'then',
  publicToken: id,
  ...more,
})
const receipt = { id: 'cash', status: 'Paid', finalAmount: 20, amountPaid: 20 }
const deposit = asked('deposit', { status: 'Paid', finalAmount: 40, amountPaid: 40 })
const draft = { id: 'draft', status: 'Draft' }
/**
 * The history is given newest first. The payment always names the `cash` invoice, also in cases
 * that don't list it.
 */
const job = (paid: number, ...invoiceHistory: JobInvoice[]) => ({
  status: 'Completed',
  total: 165.09,
  payments: [{ amount: paid, invoiceId: 'cash' }],
  invoiceHistory,
})

// Link and document are chosen apart: a paid deposit stays the document while an older open
// invoice takes the rest. A sent invoice is shown before an unsent receipt, even a newer one.
it.each([
  ['cash on site hides neither link nor document', job(20, receipt, asked('first')), 'first', 'first'],
  ['the newest of those that were sent', job(0, asked('second'), asked('first')), 'second', 'second'],
  ['a paid deposit leads to no payment of the rest', job(40, deposit), undefined, 'deposit'],
  ['an older one still takes the rest', job(40, deposit, asked('first')), 'first', 'deposit'],
  ['once all is paid the customer can still look', job(165.09, receipt, asked('first')), 'first', 'first'],
  ['nobody pays for a cancelled job', { ...job(0, asked('first')), status: 'Cancelled' }, undefined, 'first'],
  ['a receipt alone is the document', job(20, receipt), undefined, 'cash'],
  ['a draft is no link', job(20, receipt, draft), undefined, 'draft'],
  ['no invoice at all', job(0), undefined, undefined],
])('%s', (_, of, link, document) => {
  expect([invoiceToPay(of)?.id, documentOf(of)?.id]).toEqual([link, document])
})

it('finds what a payment stands on, whatever came later', () => {
  const paid = job(20, asked('later'), receipt, asked('first'))
  // `toBe` asks for the very object from the history, found by its id and not by its place between
  // the others.
  expect(receiptOf(paid, paid.payments[0])).toBe(receipt)
  expect(receiptOf(paid, { invoiceId: null })).toBeUndefined()
})
