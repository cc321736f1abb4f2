/*
 * Names the payment columns to read and turns such a row into the entry that a job shows. The rows
 * need not come from the database: job.ts also builds some itself for people who may not see
 * payments.
 */
import type { Row } from '../../platform/database.ts'
import { dateOfDay } from '../../rules/time/days.ts'
import { num } from '../../rules/values/cents.ts'

export const PAYMENT_FIELDS = [
  'id',
  'created_at',
  'payment_type',
  'amount',
  'payment_method',
  'payment_date',
  'reference_number',
  'notes',
  'redemption_id',
  'invoice_id',
] as const

export type PaymentRow = Pick<Row<'payments'>, (typeof PAYMENT_FIELDS)[number]>

export interface PaymentEntry {
  id: string
  /** Deposit, Balance, Full Payment, Custom Payment, Tip, Refund … */
  label: string
  /** Refunds are negative. */
  amount: number
  method: string
  /**
   * The stated payment day, or else the moment the row was created. The rows that job.ts builds
   * have no payment day and carry the job's creation time, so they show that.
   */
  date: Date
  reference: string
  notes: string
  /** The invoice or receipt that it stands on. */
  invoiceId: string | null
}

export function paymentEntryFromRow(row: PaymentRow): PaymentEntry {
  return {
    id: row.id,
    label: row.payment_type || 'Payment',
    amount: num(row.amount),
    method: row.payment_method || '',
    date: dateOfDay(row.payment_date) ?? new Date(row.created_at),
    reference: row.reference_number || '',
    notes: row.notes || '',
    invoiceId: row.invoice_id,
  }
}
