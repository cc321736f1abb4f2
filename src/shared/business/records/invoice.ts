/*
 * Names the invoice columns to read and turns such a row into the entry that a job keeps in its
 * history. The column list serves twice: job.ts joins it into its query, and the row type is
 * picked from it. The mapper then settles numbers, dates and defaults.
 */
import type { Row } from '../../platform/database.ts'
import { invoiceNumber } from '../../rules/invoices/invoice-number.ts'
import { dateOfDay } from '../../rules/time/days.ts'
import { num } from '../../rules/values/cents.ts'

/** The signature image is left out: it is large and read only when a job is opened. */
export const INVOICE_FIELDS = [
  'id',
  'invoice_number',
  'created_at',
  'status',
  'due_by',
  'sent_at',
  'public_token',
  'link_opened_at',
  'link_open_count',
  'final_amount',
  'amount_paid',
  'title',
  'comment',
  'signed_at',
] as const

/**
 * Follows the list above, so the mapper cannot read a column that the query leaves out without a
 * type error.
 */
export type InvoiceRow = Pick<Row<'invoices'>, (typeof INVOICE_FIELDS)[number]>

export interface InvoiceEntry {
  id: string | null
  /** "INV-2026-0042"; empty until the database gave a number. */
  number: string
  status: string
  /**
   * When the row was created; job.ts sorts a job's invoices by it.
   */
  issueDate: Date
  dueBy: string | null
  dueDate: Date | null
  amountPaid: number
  /**
   * Null stays null here, while an absent paid amount goes through num: no final amount is not the
   * same as one of 0.
   */
  finalAmount: number | null
  sentAt: string | null
  publicToken: string | null
  linkOpenedAt: string | null
  linkOpenCount: number
  signedAt: string | null
  title: string | null
  comment: string | null
}

export function invoiceEntryFromRow(row: InvoiceRow): InvoiceEntry {
  const issueDate = new Date(row.created_at)
  // Keeps the day alone: "2026-03-05T00:00:00" becomes "2026-03-05".
  const dueBy = row.due_by?.slice(0, 10) ?? null
  return {
    id: row.id,
    number: invoiceNumber(row),
    status: row.status || 'Draft',
    issueDate,
    dueBy,
    dueDate: dateOfDay(dueBy),
    amountPaid: num(row.amount_paid),
    finalAmount: row.final_amount === null ? null : num(row.final_amount),
    sentAt: row.sent_at,
    publicToken: row.public_token,
    linkOpenedAt: row.link_opened_at,
    linkOpenCount: row.link_open_count ?? 0,
    signedAt: row.signed_at,
    title: row.title,
    comment: row.comment,
  }
}
