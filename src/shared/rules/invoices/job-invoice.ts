import { type Adjustment, sumOf } from '../money/asked.ts'
import { amountOwed, getPaymentStatus, type PaidJob } from '../money/job-balance.ts'
import type { Day } from '../time/days.ts'
import { type InvoiceState, label, state } from './invoice-state.ts'

/** How a job stands with its invoices. Reminders follow one invoice a job: the newest one sent and still open. */

export interface JobInvoice {
  id?: string | null
  status?: string | null
  dueBy?: string | null
  finalAmount?: number | null
  amountPaid?: number | null
  adjustments?: readonly Adjustment[]
  sentAt?: string | null
  publicToken?: string | null
}

export interface InvoicedJob extends PaidJob {
  status?: string | null
  invoice?: JobInvoice | null
  /** Newest first. */
  invoiceHistory?: readonly JobInvoice[] | null
}

const CLOSED = ['Draft', 'Paid', 'Refunded']

function invoiceIsOpenSent(entry: JobInvoice): boolean {
  return !CLOSED.includes(entry.status ?? 'Draft') && Boolean(entry.sentAt) && Boolean(entry.publicToken)
}

/** The state of one invoice of the job, or of the job as a whole when none is given. */
export function invoiceStateOf(job: InvoicedJob, given?: JobInvoice | null, today?: Day): InvoiceState {
  const reminded = job.invoiceHistory?.find(invoiceIsOpenSent)
  if (!given && reminded && reminded !== job.invoice && invoiceStateOf(job, reminded, today) === 'past_due') {
    return 'past_due'
  }
  const entry = given ?? job.invoice ?? { status: 'Draft' }
  const row = {
    status: entry.status,
    due_by: entry.dueBy,
    final_amount: entry.finalAmount,
    amount_paid: entry.amountPaid,
  }
  const own = state(row, today, amountOwed(job, sumOf(entry.adjustments ?? [])))
  if (own !== 'past_due') return own
  // Nobody is reminded of what was only added on site.
  if (getPaymentStatus(job) === 'Paid in Full' || !invoiceIsOpenSent(entry)) return 'sent'
  const isReminded = !reminded || reminded === entry || (Boolean(entry.id) && reminded.id === entry.id)
  return isReminded ? 'past_due' : 'sent'
}

export function getInvoiceStatus(job: InvoicedJob, today?: Day): string {
  return getPaymentStatus(job) === 'Paid in Full' ? 'Paid' : label(invoiceStateOf(job, null, today))
}
