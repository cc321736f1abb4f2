/*
 * Checks the ceiling on what a customer is asked to pay, first for one invoice, then for a new
 * request that may bring charges from the site along. Both rest on what the job still owes.
 */
import { expect, it } from 'vitest'
import { amountAsked, askingProblem, withCharges, withdrawn } from './asked.ts'

const invoice = { status: 'Sent', final_amount: 120, amount_paid: 0 }
/** Of $100, and $20 that came on top on site. */
const wax = { id: 'wax', description: 'Wax', amount: 20 }
/**
 * The total of 120 already includes the wax.
 */
const job = (paid: number, status = 'Completed') => ({
  status,
  total: 120,
  charges: [{ ...wax, kind: 'site' }],
  payments: [{ amount: paid }],
})

// The smaller of two remainders wins: with 50 paid in cash the job owes 70, though the invoice is
// still open for 120. With 30 paid on an invoice of 50 it asks for 20, though the job owes 90.
it.each([
  ['all of it', job(0), {}, 120],
  ['no more than is left after cash on the job', job(50), {}, 70],
  ['the charge from the site when only the job was paid', job(100), {}, 20],
  ['nothing once the charge was paid in cash, too', job(120), {}, 0],
  ['the rest of its own amount', job(30), { final_amount: 50, amount_paid: 30 }, 20],
  ['no more than it was sent for', job(0), { final_amount: 100 }, 100],
  ['nothing on a cancelled job', job(0, 'Cancelled'), {}, 0],
  ['nothing after its money went back', job(0), { status: 'Refunded' }, 0],
])('an invoice asks for %s', (_, job, more, amount) => expect(amountAsked(job, { ...invoice, ...more })).toBe(amount))

// Wax named again at 25 replaces its 20: 120 - 20 + 25 = 125. Sand has no id, so it simply adds
// 10.
it.each([
  [job(0), 120, [], ''],
  [job(0), 120.01, [], 'Only $120.00 is due on this job.'],
  [job(120), 50, [], 'Nothing is due on this job.'],
  [job(0, 'Cancelled'), 50, [], 'Nothing is due on this job.'],
  // A charge that is named again is no other one, and may have another amount by now.
  [job(0), 125.01, [{ ...wax, amount: 25 }], 'Only $125.00 is due on this job.'],
  [job(0), 130, [{ description: 'Sand', amount: 10 }], ''],
])('%j may be asked for %d with %j: %s', (job, amount, charges, problem) =>
  expect(askingProblem(job, amount, charges)).toBe(problem),
)

// `sand` is not on the job, so nothing is withdrawn for it.
it('a charge that the customer refused after it was asked for leaves the job, and no other does', () => {
  const refused = withdrawn(job(0), ['wax', 'sand'], [])
  expect(refused).toMatchObject([{ id: 'wax', amount: 0 }])
  expect(withCharges(job(0), refused).total).toBe(100)
  expect(withdrawn(job(0), ['wax'], [wax])).toEqual([])
})
