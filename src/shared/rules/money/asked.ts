import { amountDue, type InvoiceAmounts } from '../invoices/invoice-state.ts'
import { num, round2 } from '../values/cents.ts'
import { formatMoney } from '../values/locale.ts'
import { addedOnSite, amountOwed, type PaidJob } from './job-balance.ts'

/**
 * What a customer may be asked for: in both apps, on the invoice, in its mail and text message and on its pay page.
 * Decided in the database, too: `past_due_backlog_count` in backend/schema/procedures/preferences.sql.
 */

/** What the work on site added to the job's price. It stands on the job under its id, and is owed from then on. */
export interface Adjustment {
  id?: string
  description: string
  amount: number
}

export interface ChargedJob extends PaidJob {
  charges?: readonly { id?: string | null; kind?: string | null; amount?: unknown }[] | null
}

export const sumOf = (adjustments: readonly Adjustment[]) =>
  round2(adjustments.reduce((sum, { amount }) => sum + amount, 0))

/** What one invoice asks for by now. */
export function amountAsked(job: PaidJob, invoice: InvoiceAmounts): number {
  return invoice.status === 'Refunded' ? 0 : amountDue(invoice, amountOwed(job))
}

/** The job as it is once these charges from the site are on it, whether they are by now or not. */
export function withCharges<Job extends ChargedJob>(job: Job, adjustments: readonly Adjustment[]): Job {
  const named = new Set(adjustments.flatMap(({ id }) => id ?? []))
  const before = addedOnSite(job.charges?.filter(({ id }) => id && named.has(id)))
  return { ...job, total: round2(num(job.total) - before + sumOf(adjustments)) }
}

/** The job's charges under these ids that are named no more: with 0 they leave it. */
export const withdrawn = ({ charges }: ChargedJob, ids: readonly string[], named: readonly Adjustment[]) =>
  ids
    .filter((id) => charges?.some((charge) => charge.id === id) && !named.some((charge) => charge.id === id))
    .map(noCharge)

export const noCharge = (id: string) => ({ id, description: '', amount: 0, type: 'fee' as const })

/** Why this can't be asked for; empty when it can. */
export function askingProblem(job: ChargedJob, amount: number, adjustments: readonly Adjustment[] = []): string {
  const most = amountOwed(withCharges(job, adjustments))
  if (!most) return 'Nothing is due on this job.'
  return amount > most ? `Only ${formatMoney(most)} is due on this job.` : ''
}
