import { toCents } from '../values/cents.ts'
import { compareText } from '../values/text.ts'
import { type JobPayment, totalPaid } from './job-balance.ts'

/**
 * What can still go back of a job's money: to the card that paid, and to gift cards.
 * Decided in the database, too: `app.begin_card_refund` in backend/schema/procedures/card-refunds.sql.
 */

type Text = string | null | undefined
type Amount = number | string | null | undefined
type Rows<T> = readonly T[] | null | undefined

export interface InvoicePayment {
  id: string
  /** Only card payments have one. */
  square_payment_id?: Text
  status?: Text
  amount?: Amount
  created_at?: Text
}

export interface CardRefund {
  payment_id?: Text
  status?: Text
  amount?: Amount
}

export interface Redemption {
  id: string
  kind?: Text
  returned_redemption_id?: Text
}

export interface Refundable<R> {
  /** The newest card payment of which something is left; when nothing is, the newest one. */
  card?: { id: string; amount: number; left: number }
  /** Money taken off gift cards and not yet given back. */
  giftCards: R[]
}

export function refundable<R extends Redemption>(
  invoicePayments: Rows<InvoicePayment>,
  refunds: Rows<CardRefund>,
  redemptions: Rows<R>,
  /** Everything that was paid on the job and went back. */
  payments: Rows<JobPayment>,
): Refundable<R> {
  const underWay = (refunds ?? []).filter(({ status }) => status === 'pending')
  // What became store credit must not go back to the card as well.
  const held = toCents(totalPaid({ payments })) - sumOf(underWay)
  const cards = (invoicePayments ?? [])
    .filter((payment) => payment.square_payment_id && payment.status === 'completed')
    .sort((a, b) => compareText(b.created_at, a.created_at))
    .map((payment) => leftOf(payment, refunds ?? [], held))
  const returned = new Set((redemptions ?? []).map((row) => row.returned_redemption_id))
  return {
    card: cards.find(({ left }) => left > 0) ?? cards[0],
    giftCards: (redemptions ?? []).filter((row) => row.kind === 'redeem' && !returned.has(row.id)),
  }
}

/** A refund that is still under way counts; only a failed one leaves its money with the payment. */
function leftOf({ id, amount }: InvoicePayment, refunds: readonly CardRefund[], held: number) {
  const paid = toCents(amount)
  const refunded = sumOf(refunds.filter((refund) => refund.payment_id === id && refund.status !== 'failed'))
  return { id, amount: paid / 100, left: Math.max(0, Math.min(paid - refunded, held)) / 100 }
}

const sumOf = (refunds: readonly CardRefund[]) => refunds.reduce((sum, { amount }) => sum + toCents(amount), 0)
