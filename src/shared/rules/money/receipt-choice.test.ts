/*
 * Checks which payments of a job a receipt is offered for, in which order and under which name,
 * and when money that left counts as store credit. The first two tests build rows as they stand on
 * the job and on its invoices and compare the whole list; the last asks `becameCredit` directly.
 */
import { expect, it } from 'vitest'
import { becameCredit, receiptChoices } from './receipt-choice.ts'

it('lists a card payment once, and the newest first', () => {
  const created_at = '2026-06-12T15:00:00Z'
  const payments = [
    {
      id: 'deposit',
      amount: 5,
      payment_method: 'Cash',
      payment_date: '2026-06-13',
      created_at: '2026-06-12T14:00:00Z',
    },
    { id: 'card', amount: 74, payment_method: 'Square', reference_number: 'sq1', created_at },
    { id: 'cash', amount: '20.50', payment_method: 'Cash', payment_date: '2026-06-13', created_at },
    { id: 'refund', amount: -30, payment_method: 'Square', payment_date: '2026-06-14', created_at },
  ]
  // Only `old` is added: `sq1` is already the reference of a payment on the job, and a row without
  // a card id is left to the job's own list.
  const onInvoices = [
    { id: 'same', amount: 74, square_payment_id: 'sq1', created_at },
    { id: 'same cash', amount: 20.5, square_payment_id: null, created_at },
    { id: 'old', amount: 9, square_payment_id: 'sq0', created_at: '2026-01-02T10:00:00Z' },
  ]
  // Cash and deposit share the 13th, so the later `created_at` puts cash first. The card payment
  // has no day and sorts by its instant.
  expect(receiptChoices(payments, onInvoices)).toEqual([
    { id: 'refund', amount: -30, method: 'Square', date: '2026-06-14', reference: null, asCredit: false },
    { id: 'cash', amount: 20.5, method: 'Cash', date: '2026-06-13', reference: null, asCredit: false },
    { id: 'deposit', amount: 5, method: 'Cash', date: '2026-06-13', reference: null, asCredit: false },
    { id: 'card', amount: 74, method: 'Square', date: created_at, reference: 'sq1', asCredit: false },
    { id: 'old', amount: 9, method: 'Square', date: '2026-01-02T10:00:00Z', reference: 'sq0', asCredit: false },
  ])
})

it('names a tip with the payment that it followed', () => {
  const payment = (id: string, minute: number, amount: number, payment_type = 'Balance') => ({
    id,
    amount,
    payment_type,
    payment_method: 'Cash',
    created_at: `2026-06-12T14:0${minute}:00Z`,
  })
  // Time decides, not the place in the list: the tip at minute 2 falls between the payments at 1
  // and 3 and goes to the first. A tip of 0 was taken back and gets no row.
  const tips = [payment('b', 2, 5, 'Tip'), payment('d', 4, 20, 'Tip'), payment('taken back', 5, 0, 'Tip')]
  const payments = [payment('a', 1, 50), payment('c', 3, 80), ...tips]
  expect(receiptChoices(payments, []).map(({ method, amount, tip }) => [method, amount, tip])).toEqual([
    ['Tip', 20, undefined],
    ['Cash', 80, 20],
    ['Tip', 5, undefined],
    ['Cash', 50, 5],
  ])
})

// The amount must be negative. For a gift card the note makes the difference; on a Square refund a
// note changes nothing.
it.each([
  ['a surplus', { amount: -20, method: 'Credit' }, true],
  ['gift money whose card is void', { amount: -20, method: 'Gift card', notes: 'Kept as store credit' }, true],
  ['gift money back on its card', { amount: -20, method: 'Gift card', notes: null }, false],
  ['a card refund', { amount: -20, method: 'Square', notes: 'Scratch' }, false],
  ['a payment from store credit', { amount: 20, method: 'Credit' }, false],
])('tells whether %s became store credit', (_, payment, expected) => {
  expect(becameCredit(payment)).toBe(expected)
})
