import type { PaymentRow } from '../../shared/business/records/payment.ts'
import { findJob } from '../../shared/business/store.ts'
import type { Took } from '../../shared/money/collecting.ts'
import { paymentLine, receiptRows, type SignedReceipt } from '../../shared/money/money-calls.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { addTaken } from '../collected.ts'
import { deviceToday } from '../day.ts'
import { formatCurrency } from '../format.ts'
import { type Outcome, send } from '../unsent.ts'

/** Money in the hand is taken, whether there is a signal or not: it counts here at once, and its rows go out when they can. */

export function paymentRow({ id, amount, method, reference }: Took, payment_type = 'Balance', notes = ''): PaymentRow {
  return {
    id,
    created_at: new Date().toISOString(),
    payment_type,
    amount,
    payment_method: method,
    payment_date: dayOfDate(deviceToday()),
    reference_number: reference.trim() || null,
    notes: notes.trim() || null,
    redemption_id: null,
    invoice_id: null,
  }
}

/** What the database is given of such a row; the rest is its own. */
function ownColumns(jobId: string, { created_at, redemption_id, invoice_id, ...row }: PaymentRow) {
  return { ...row, job_id: jobId }
}

export async function recordByHand(jobId: string, took: Took, notes: string, receipt: SignedReceipt): Promise<Outcome> {
  const row = paymentRow(took, 'Balance', notes)
  const log = paymentLine(took.amount, took.method)
  // All of them are kept on the phone before the first one leaves.
  const payment = send({ kind: 'insert', table: 'payments', id: took.id, jobId, row: ownColumns(jobId, row), log })
  addTaken(jobId, row)
  const receipts = sendReceipt(jobId, took, receipt, took.id)
  const outcomes = await Promise.all([payment, ...receipts])
  return outcomes.find((outcome) => outcome !== 'stored') ?? 'stored'
}

/** Under ids of their own among the unsent writes, because all rows of a payment share its id. */
export function sendReceipt(jobId: string, took: Took, signed: SignedReceipt, needs?: string): Promise<Outcome>[] {
  const job = findJob(jobId)
  if (!job) return []
  const { invoice, payment } = receiptRows(job, { ...took, ...signed, signed_at: new Date().toISOString() })
  const receiptId = `receipt ${took.id}`
  const write = { kind: 'insert', jobId } as const
  return [
    send({ ...write, table: 'invoices', id: receiptId, row: invoice, needs }),
    ...(payment
      ? [send({ ...write, table: 'invoice_payments', id: `line ${took.id}`, row: payment, needs: receiptId })]
      : []),
  ]
}

export function recordTip(jobId: string, tip: Took, isChange: boolean): Promise<Outcome> {
  const row = paymentRow(tip, 'Tip')
  const amount = formatCurrency(tip.amount)
  const log = isChange ? `Tip changed — ${amount}` : `Payment recorded — ${amount} tip`
  const sending = send({ kind: 'tip', id: newId(), jobId, row: ownColumns(jobId, row), log })
  addTaken(jobId, row)
  return sending
}
