import { type Day, daysBetween } from '../time/days.ts'
import * as TovrenaTZ from '../time/tz.ts'
import { toCents } from '../values/cents.ts'

/**
 * The state of one invoice. "Past due" is worked out whenever it is asked for and never stored. How often customers are
 * reminded: past-due-reminders.ts.
 * Decided in the database, too: `past_due_backlog_count` in backend/schema/procedures/preferences.sql.
 */

export type InvoiceState = 'draft' | 'sent' | 'past_due' | 'paid' | 'refunded'

export interface InvoiceAmounts {
  status?: string | null
  due_by?: string | null
  final_amount?: number | string | null
  amount_paid?: number | string | null
}

const LABELS = new Map<unknown, string>([
  ['draft', 'Draft'],
  ['sent', 'Sent'],
  ['past_due', 'Past due'],
  ['paid', 'Paid'],
  ['refunded', 'Refunded'],
])

/**
 * Dollars still due. Cash and the like are recorded on the job, not on the invoice, so the job's balance, when
 * given, limits what the invoice still asks for.
 */
export function amountDue(invoice: InvoiceAmounts, jobBalance?: number | null): number {
  if (invoice.status === 'Paid') return 0
  const own = toCents(invoice.final_amount) - toCents(invoice.amount_paid)
  const due = Number.isFinite(jobBalance) ? Math.min(own, toCents(jobBalance)) : own
  return Math.max(0, due) / 100
}

export function state(invoice: InvoiceAmounts, today?: Day | null, jobBalance?: number | null): InvoiceState {
  if (invoice.status === 'Paid') return 'paid'
  if (invoice.status === 'Refunded') return 'refunded'
  if (invoice.status === 'Draft') return 'draft'
  const due = invoice.due_by?.slice(0, 10)
  return due && (today || TovrenaTZ.businessDay()) > due && amountDue(invoice, jobBalance) > 0 ? 'past_due' : 'sent'
}

/** Whole days after the due day, or null while the invoice is not past due. */
export function daysPastDue(invoice: InvoiceAmounts, today?: Day | null, jobBalance?: number | null): number | null {
  const day = today || TovrenaTZ.businessDay()
  return invoice.due_by && state(invoice, day, jobBalance) === 'past_due' ? daysBetween(invoice.due_by, day) : null
}

export function label(value: unknown): string {
  return LABELS.get(value) ?? ''
}
