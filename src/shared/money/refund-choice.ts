import { db } from '../business/backend.ts'
import type { Row } from '../platform/database.ts'
import { rowsOf } from '../platform/rows.ts'
import { type Refundable, refundable } from '../rules/money/refundable.ts'

export type GiftPayment = Pick<
  Row<'gift_card_redemptions'>,
  'id' | 'kind' | 'amount' | 'created_at' | 'returned_redemption_id'
> & { gift_cards: Pick<Row<'gift_cards'>, 'name' | 'code' | 'voided_at' | 'expires_at'> | null }

const CARD_PAYMENTS = 'id,square_payment_id,status,amount,created_at,invoice_refunds(payment_id,status,amount)'
const GIFT_PAYMENTS = 'id,kind,amount,created_at,returned_redemption_id,gift_cards(name,code,voided_at,expires_at)'

/**
 * What can go back of a job's money: the card payment that a refund goes through, with what is left of it, and the
 * payments by gift card. Read anew for each dialog, because somebody else may have refunded meanwhile.
 */
export async function readRefundable(jobId: string): Promise<Refundable<GiftPayment>> {
  const [invoices, gifts, paid] = await Promise.all([
    db.from('invoices').select(`invoice_payments(${CARD_PAYMENTS})`).eq('job_id', jobId),
    db.from('gift_card_redemptions').select(GIFT_PAYMENTS).eq('job_id', jobId).order('created_at').order('id'),
    db.from('payments').select('payment_type,amount').eq('job_id', jobId),
  ])
  const payments = rowsOf(invoices).flatMap(({ invoice_payments }) => invoice_payments)
  const refunds = payments.flatMap(({ invoice_refunds }) => invoice_refunds)
  const moved = rowsOf(paid).map(({ payment_type: label, amount }) => ({ label, amount }))
  return refundable(payments, refunds, rowsOf(gifts), moved)
}
