import { amountAsked } from '../money/asked.ts'
import { amountOwed, type PaidJob } from '../money/job-balance.ts'

/**
 * A job has an invoice for each time that somebody asked for its money, and a receipt for what was signed or paid by card.
 * Three questions lead to one of them, and each has its own answer.
 */

export interface JobInvoice {
  id?: string | null
  status?: string | null
  dueBy?: string | null
  finalAmount?: number | null
  amountPaid?: number | null
  sentAt?: string | null
  publicToken?: string | null
}

export interface InvoicedJob<Invoice extends JobInvoice = JobInvoice> extends PaidJob {
  /** Newest first. */
  invoiceHistory?: readonly Invoice[] | null
}

/** As the rules of one invoice know it. */
export const amountsOf = ({ status, dueBy, finalAmount, amountPaid }: JobInvoice) => ({
  status,
  due_by: dueBy,
  final_amount: finalAmount,
  amount_paid: amountPaid,
})

/** By whose link the customer pays: while something is due, only one that still asks for it. */
export function invoiceToPay<Invoice extends JobInvoice>(job: InvoicedJob<Invoice>): Invoice | undefined {
  // Nobody pays for a cancelled job.
  if (job.status === 'Cancelled') return undefined
  const linked = job.invoiceHistory?.filter(({ publicToken, sentAt }) => publicToken && sentAt) ?? []
  return amountOwed(job) > 0 ? linked.find((invoice) => amountAsked(job, amountsOf(invoice)) > 0) : linked[0]
}

/** What one payment stands on; nothing for money that no invoice asked for. */
export const receiptOf = <Invoice extends JobInvoice>(
  { invoiceHistory }: InvoicedJob<Invoice>,
  payment: { invoiceId?: string | null } | undefined,
): Invoice | undefined => invoiceHistory?.find(({ id }) => id && id === payment?.invoiceId)

/** The job's own document. A receipt tells of one payment, so it is that only while nobody was sent an invoice. */
export function documentOf<Invoice extends JobInvoice>({ invoiceHistory }: InvoicedJob<Invoice>): Invoice | undefined {
  return invoiceHistory?.find((invoice) => !isReceipt(invoice)) ?? invoiceHistory?.[0]
}

export const isReceipt = ({ status, publicToken }: JobInvoice) =>
  !publicToken && status !== 'Draft' && status !== 'Sent'
