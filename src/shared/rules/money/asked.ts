import { amountDue, type InvoiceAmounts } from '../invoices/invoice-state.ts'
import { num, round2 } from '../values/cents.ts'
import { formatMoney } from '../values/locale.ts'
import { listOf, objectOf, textOf } from '../values/stored.ts'
import { amountOwed, type PaidJob, totalPaid } from './job-balance.ts'

/**
 * What a customer may be asked for: in both apps, on the invoice, in its mail and text message and on its pay page.
 * Decided in the database, too: `past_due_backlog_count` in backend/schema/procedures/preferences.sql.
 */

/** What the work on site added to an invoice, beyond the job's own price. */
export interface Adjustment {
  description: string
  amount: number
}

export const adjustmentsIn = (stored: unknown): Adjustment[] =>
  listOf(stored)
    .map(objectOf)
    .map(({ description, amount }) => ({ description: textOf(description), amount: num(amount) }))

export const sumOf = (adjustments: readonly Adjustment[]) =>
  round2(adjustments.reduce((sum, { amount }) => sum + amount, 0))

/** What one invoice asks for by now. */
export function amountAsked(job: PaidJob, invoice: InvoiceAmounts & { adjustments?: unknown }): number {
  if (invoice.status === 'Refunded') return 0
  return amountDue(invoice, amountOwed(job, sumOf(adjustmentsIn(invoice.adjustments))))
}

/** Why this can't be asked for; empty when it can. */
export function askingProblem(job: PaidJob, amount: number, adjustments: readonly Adjustment[] = []): string {
  const most = amountOwed(job, sumOf(adjustments))
  if (!most) return 'Nothing is due on this job.'
  return amount > most ? `Only ${formatMoney(most)} is due on this job.` : ''
}

interface ChargedJob extends PaidJob {
  /** Newest first. */
  invoiceHistory?: readonly { status: string; adjustments: readonly Adjustment[] }[]
}

/**
 * What was paid for nothing, and can become store credit: charges from the site were worked for. An invoice that was sent
 * again names the same ones. Decided in the database, too: `app.charged_on_site` in backend/schema/procedures/store-credit.sql.
 */
export function overpaid(job: ChargedJob): number {
  const { invoiceHistory = [] } = job
  const sent = invoiceHistory.find(({ status }) => status === 'Sent')
  const counted = invoiceHistory.filter((invoice) => invoice.status === 'Paid' || invoice === sent)
  const agreed = num(job.total) + sumOf(counted.flatMap(({ adjustments }) => adjustments))
  return Math.max(0, round2(totalPaid(job) - agreed))
}
