import { jobLine, telling } from '../business/activity-log.ts'
import { BUSINESS_ID, db } from '../business/backend.ts'
import { JobIsGone } from '../business/jobs.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findJob } from '../business/store.ts'
import type { Adjustment } from '../rules/money/asked.ts'
import type { HandMethod } from '../rules/money/payment-methods.ts'
import type { Day } from '../rules/time/days.ts'
import { num, round2 } from '../rules/values/cents.ts'
import { formatMoney } from '../rules/values/locale.ts'
import { ask, askServer, insert, writeMoney } from './write.ts'

/**
 * Money that comes in on a job and goes back. Amounts are dollars; `id` becomes the id of the payment. Each call can be
 * repeated under the same id and then does nothing twice.
 */

type New<Values> = Values & { id: string }

export function jobOf(id: string): JobRecord {
  const job = findJob(id)
  if (!job) throw new JobIsGone('This job is not on this page any more.')
  return job
}

const paymentOn = (job: JobRecord | undefined, id: string) => job?.payments.find((payment) => payment.id === id)

/** What moved by the payment; refunds are stored as negative. */
function amountOn(job: JobRecord, id: string): number | undefined {
  const payment = paymentOn(job, id)
  return payment && Math.abs(payment.amount)
}

/** An answer without a proper amount is none. */
const amountIn = (answer: unknown) => (typeof answer === 'number' && Number.isFinite(answer) ? answer : undefined)

export const paymentLine = (amount: number, method: string) => `Payment recorded — ${formatMoney(amount)} via ${method}`

export interface HandPayment {
  amount: number
  method: HandMethod
  /** One of `PAYMENT_TYPES`. */
  type: string
  /** The business's today when left out. */
  date?: Day
  reference?: string
  notes?: string
}

export async function collectByHand(jobId: string, payment: New<HandPayment>): Promise<void> {
  const { id, method, type, date, reference, notes } = payment
  const amount = round2(payment.amount)
  const row = {
    id,
    job_id: jobId,
    amount,
    payment_method: method,
    payment_type: type,
    payment_date: date ?? null,
    reference_number: reference?.trim() || null,
    notes: notes?.trim() || null,
  }
  const line = jobLine(jobOf(jobId), paymentLine(amount, method), id)
  await writeMoney(jobId, {
    send: () => insert(telling(db.from('payments').insert(row), line)),
    find: (job) => Boolean(paymentOn(job, id)) || undefined,
  })
}

/** What the customer signed on site. */
export interface SignedReceipt {
  /** The catalog row of what was done. */
  service_id: string | null
  adjustments: (Adjustment & { type: 'fee' })[]
  signature_png: string | null
}

export interface ReceiptOfPayment extends SignedReceipt {
  amount: number
  method: string
  signed_at: string
}

/**
 * The rows of the receipt of a payment taken on site by hand or by gift card, under the payment's id; the server writes
 * those of cards itself. Gift cards keep their own books, so theirs names no payment.
 */
export function receiptRows(job: JobRecord, receipt: New<ReceiptOfPayment>) {
  const { id, amount, method, service_id, adjustments, signature_png, signed_at } = receipt
  const invoice = {
    id,
    job_id: job.id,
    customer_id: job.customerId,
    service_id,
    original_service_name: job.service,
    original_amount: job.subtotal || job.total,
    adjustments,
    final_amount: amount,
    amount_paid: amount,
    status: 'Paid',
    signature_png,
    signed_at: signature_png ? signed_at : null,
  }
  const payment = method === 'Gift card' ? null : { id, invoice_id: id, amount, method }
  return { invoice, payment }
}

/** Card actions that move money on a card take the id of the move as `id`. */
export const askGiftCards = (body: object) =>
  askServer('gift-cards', body, { fallback: 'The gift card request failed.' })

export type GiftCardChoice = { giftCardId: string } | { code: string }

/** Answers with what was taken off the card: no more than it held and the job owed with these charges from the site. */
export function redeemGiftCard(
  jobId: string,
  { amount, ...gift }: New<GiftCardChoice & { amount: number; charges?: SignedReceipt['adjustments'] }>,
): Promise<number> {
  const jobNumber = Number(jobOf(jobId).jobNumber)
  const call = { action: 'redeem_job', businessId: BUSINESS_ID, jobNumber, amount: round2(amount), ...gift }
  return writeMoney(jobId, {
    send: async () => amountIn((await askGiftCards(call)).applied),
    find: (job) => amountOn(job, gift.id),
    log: (applied) => paymentLine(applied, 'Gift card'),
    logId: gift.id,
  })
}

/** Gives a payment back to its gift card; when nobody can spend it there any more, to the customer's store credit. */
export function returnToGiftCard(
  jobId: string,
  { id, redemptionId }: New<{ redemptionId: string }>,
): Promise<{ returned: number; asCredit: boolean }> {
  return writeMoney(jobId, {
    send: async () => {
      const answer = await askGiftCards({ action: 'return_to_card', id, redemptionId })
      const returned = amountIn(answer.returned)
      return returned === undefined ? undefined : { returned, asCredit: answer.as_credit === true }
    },
    find: (job) => {
      const payment = paymentOn(job, id)
      return payment && { returned: -payment.amount, asCredit: payment.notes !== '' }
    },
    log: ({ returned, asCredit }) =>
      `Refund — ${formatMoney(returned)} ${asCredit ? 'kept as store credit' : 'returned to gift card'}`,
    logId: id,
  })
}

export interface CardRefund {
  /** The row of `invoice_payments` that the money goes back through. */
  payment_id: string
  amount: number
  /** What the person saw to be left of that payment; the server refuses when it is less by now. */
  left?: number
  reason: string
  /** Whether the job's price goes down by the refund, or the customer owes it again. */
  mode: 'lower_price' | 'owed_again'
}

export interface Refunded {
  mode: CardRefund['mode']
  /** False when the card got its money but the job doesn't show it: never offer it again. */
  recorded: boolean
  /** A caveat of a refund that was made. */
  warning?: string
}

/** The server writes the activity line of a refund that it could record. */
export function refundCard(
  jobId: string,
  { id, payment_id, amount, left, reason, mode }: New<CardRefund>,
): Promise<Refunded> {
  const call = { id, payment_id, amount_to_refund: round2(amount), left, reason: reason.trim(), mode }
  return writeMoney<Refunded>(jobId, {
    send: async () => {
      const options = { fallback: 'Refund failed.', errorInAnswer: true }
      const { recorded, warning } = await askServer('square-refund', call, options)
      if (typeof recorded !== 'boolean') return undefined
      return { mode, recorded, ...(typeof warning === 'string' && { warning }) }
    },
    find: (job) => paymentOn(job, id) && { mode, recorded: true },
  })
}

/** Pays from the customer's store credit. Answers with the amount used, which may be nothing. */
export function useCredit(jobId: string, { id, amount }: New<{ amount: number }>): Promise<number> {
  return writeMoney(jobId, {
    send: async () => amountIn(await ask(db.rpc('job_credit_apply', { p_job: jobId, p_amount: amount, p_id: id }))),
    find: (job) => amountOn(job, id),
  })
}

/** Takes a payment by store credit off the job again. */
export async function returnCredit(jobId: string, paymentId: string): Promise<void> {
  await writeMoney(jobId, {
    send: async () => {
      await ask(db.rpc('job_credit_unapply', { p_payment: paymentId }))
      return true
    },
    find: (job) => !paymentOn(job, paymentId) || undefined,
  })
}

/** Keeps what was paid above the total as the customer's store credit. Answers with the amount moved. */
export function moveSurplusToCredit(jobId: string, { id }: { id: string }): Promise<number> {
  return writeMoney(jobId, {
    send: async () => amountIn(await ask(db.rpc('job_overpayment_to_credit', { p_job: jobId, p_id: id }))),
    find: (job) => amountOn(job, id),
  })
}

export async function addCredit(
  customerId: string,
  { id, amount, reason }: New<{ amount: number; reason: string }>,
): Promise<void> {
  const credit = { p_customer: customerId, p_amount: amount, p_reason: reason.trim(), p_id: id }
  await ask(db.rpc('customer_credit_add', credit))
}

export async function creditBalance(customerId: string): Promise<number> {
  return num((await db.rpc('customer_credit_balance', { p_customer: customerId }).throwOnError()).data)
}
