import { expect, it } from 'vitest'
import { amountAsked, askingProblem, overpaid } from './asked.ts'

const invoice = { status: 'Sent', final_amount: 120, amount_paid: 0, adjustments: [{ description: 'Wax', amount: 20 }] }
const job = (paid: number, status = 'Completed') => ({ status, total: 100, payments: [{ amount: paid }] })

it.each([
  ['all of it', job(0), {}, 120],
  ['no more than is left after cash on the job', job(50), {}, 70],
  ['the charge from the site when only the job was paid', job(100), {}, 20],
  ['nothing once the charge was paid in cash, too', job(120), {}, 0],
  ['the rest of its own amount', job(30), { final_amount: 50, amount_paid: 30 }, 20],
  ['no charge that it does not name', job(0), { adjustments: null }, 100],
  ['nothing on a cancelled job', job(0, 'Cancelled'), {}, 0],
  ['nothing after its money went back', job(0), { status: 'Refunded' }, 0],
])('an invoice asks for %s', (_, job, more, amount) => expect(amountAsked(job, { ...invoice, ...more })).toBe(amount))

it.each([
  [job(0), 100, ''],
  [job(0), 100.01, 'Only $100.00 is due on this job.'],
  [job(100), 50, 'Nothing is due on this job.'],
  [job(0, 'Cancelled'), 50, 'Nothing is due on this job.'],
])('%j may be asked for %d: %s', (job, amount, problem) => expect(askingProblem(job, amount)).toBe(problem))

const named = (...states: string[]) => states.map((status) => ({ ...invoice, status }))

it.each([
  [120, [], 20],
  [120, named('Paid'), 0],
  [125, named('Sent', 'Sent'), 5],
  [120, named('Refunded', 'Draft'), 20],
  [90, named('Paid'), 0],
  [80, [{ status: 'Paid', adjustments: [{ description: 'Courtesy', amount: -20 }] }], 0],
])('of %d paid on $100 with the invoices %j, %d was paid for nothing', (paid, invoiceHistory, amount) =>
  expect(overpaid({ ...job(paid), invoiceHistory })).toBe(amount),
)
