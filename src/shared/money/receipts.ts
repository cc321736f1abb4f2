import { logJobActivity } from '../business/activity-log.ts'
import { BUSINESS_ID, db } from '../business/backend.ts'
import { jobContactRow } from '../business/job-view.ts'
import type { JobRecord } from '../business/records/job.ts'
import { sessionBearer } from '../platform/server-functions.ts'
import { BACKEND_URL } from '../platform/settings.ts'
import { askServer } from './write.ts'

/** Receipts of single payments, by mail and as a file. */

export interface ReceiptMail {
  /** Of the message, so that a repeated call sends none again. */
  id: string
  email: string
  payment: { amount: number; date: string; reference?: string | null }
}

/** Throws a `MoneyError`. */
export async function mailReceipt(job: JobRecord, { id, email, payment }: ReceiptMail): Promise<void> {
  const data = {
    customerName: jobContactRow(job)?.name || job.customer.name,
    customerEmail: email.trim(),
    invoiceNumber: job.invoice.number || `Job #${job.jobNumber}`,
    service: job.service,
    amountPaid: payment.amount,
    paidAt: payment.date,
    squarePaymentId: payment.reference || null,
    publicToken: job.invoice.publicToken,
  }
  const call = { action: 'payment_receipt', businessId: BUSINESS_ID, id, data }
  await askServer('send-email', call, { fallback: 'Failed to send receipt.', errorInAnswer: true })
  logJobActivity(job, `Receipt resent — to ${data.customerEmail}`)
}

/** The PDF of an invoice's payments, or of one payment. */
export async function receiptFile(of: { token: string } | { paymentId: string }): Promise<Blob> {
  const answer = await fetch(`${BACKEND_URL}/functions/v1/generate-receipt-pdf`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${await sessionBearer(db)}` },
    body: JSON.stringify(of),
  })
  if (!answer.ok) throw new Error('Could not generate receipt PDF.')
  return answer.blob()
}
