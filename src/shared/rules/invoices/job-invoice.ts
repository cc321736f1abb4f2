import { amountOwed, getPaymentStatus } from '../money/job-balance.ts'
import type { Day } from '../time/days.ts'
import { type InvoiceState, label, state } from './invoice-state.ts'
import { amountsOf, documentOf, type InvoicedJob, type JobInvoice } from './invoices-of-job.ts'

/**
 * How a job stands with its invoices. Reminders follow one invoice a job: the newest one sent and still open. Which one is
 * meant elsewhere: src/shared/rules/invoices/invoices-of-job.ts.
 */

const CLOSED = ['Draft', 'Paid', 'Refunded']

function invoiceIsOpenSent(entry: JobInvoice): boolean {
  return !CLOSED.includes(entry.status ?? 'Draft') && Boolean(entry.sentAt) && Boolean(entry.publicToken)
}

/** The state of one invoice of the job, or of the job as a whole when none is given. */
export function invoiceStateOf(job: InvoicedJob, given?: JobInvoice | null, today?: Day): InvoiceState {
  const reminded = job.invoiceHistory?.find(invoiceIsOpenSent)
  if (!given && reminded && invoiceStateOf(job, reminded, today) === 'past_due') return 'past_due'
  const entry = given ?? documentOf(job) ?? { status: 'Draft' }
  const own = state(amountsOf(entry), today, amountOwed(job))
  if (own !== 'past_due') return own
  return reminded && (reminded === entry || (Boolean(entry.id) && reminded.id === entry.id)) ? 'past_due' : 'sent'
}

export function getInvoiceStatus(job: InvoicedJob, today?: Day): string {
  return getPaymentStatus(job) === 'Paid in Full' ? 'Paid' : label(invoiceStateOf(job, null, today))
}
