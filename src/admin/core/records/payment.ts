/*
 * Maps a stored payment to the entry that a job record lists, with a fallback for each text that
 * may be missing.
 */
import type { Row } from '../../../shared/platform/database.ts'
import { num } from '../../../shared/rules/cents.ts'
import { dateOfDay } from '../../../shared/rules/days.ts'

export interface PaymentEntry {
  id: string | number
  /** Deposit, Balance, Full Payment, Custom Payment, Tip, Refund … */
  label: string
  /** Refunds are negative. */
  amount: number
  method: string
  date: Date
  reference: string
  notes: string
  recordedBy: string
}

/**
 * Without a payment day the entry takes the moment when the row was created, so `date` is always
 * set.
 */
export function paymentEntryFromRow(row: Row<'payments'>): PaymentEntry {
  return {
    id: row.id,
    label: row.payment_type || 'Payment',
    amount: num(row.amount),
    method: row.payment_method || '',
    date: dateOfDay(row.payment_date) ?? new Date(row.created_at),
    reference: row.reference_number || '',
    notes: row.notes || '',
    recordedBy: 'Admin',
  }
}
