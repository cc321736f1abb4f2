/*
 * Reads the payments of a job that a receipt can be about, mails the receipt of one, and saves
 * receipts as PDF files. A failed read or mail is thrown to the caller, which has to show it. A
 * failed download ends here, in the console and a toast.
 */
import { logJobActivity } from '../business/activity-log.ts'
import { BUSINESS_ID, db } from '../business/backend.ts'
import { jobContactRow } from '../business/job-view.ts'
import { sendMessage } from '../business/once.ts'
import type { JobRecord } from '../business/records/job.ts'
import { backEndFetch } from '../platform/back-end-fetch.ts'
import { rowsOf } from '../platform/rows.ts'
import { saveFile } from '../platform/save-file.ts'
import { sessionBearer } from '../platform/server-functions.ts'
import { BACKEND_URL } from '../platform/settings.ts'
import { receiptOf } from '../rules/invoices/invoices-of-job.ts'
import { type ReceiptChoice, receiptChoices } from '../rules/money/receipt-choice.ts'
import { showToast } from '../ui/layers/toast.ts'

/** Receipts of single payments, by mail and as a file. */

const PAYMENT = 'id,amount,payment_method,payment_type,payment_date,created_at,reference_number,notes,invoice_id'
const ON_INVOICE = 'id,invoice_id,amount,square_payment_id,created_at'

/** Read anew: the pay page may have taken money meanwhile. */
export async function readReceiptChoices(jobId: string): Promise<ReceiptChoice[]> {
  const [payments, invoices] = await Promise.all([
    db.from('payments').select(PAYMENT).eq('job_id', jobId),
    db.from('invoices').select(`invoice_payments(${ON_INVOICE})`).eq('job_id', jobId),
  ])
  // Payments on invoices come nested, one list for each invoice of the job. They are flattened
  // because `receiptChoices` takes them as a single list beside the job's other payments.
  const onInvoices = rowsOf(invoices).flatMap(({ invoice_payments }) => invoice_payments)
  return receiptChoices(rowsOf(payments), onInvoices)
}

export async function mailReceipt(job: JobRecord, email: string, payment: ReceiptChoice): Promise<void> {
  // One that was just taken says nothing of it yet.
  const invoice = receiptOf(job, payment.invoiceId ? payment : job.payments.find(({ id }) => id === payment.id))
  // Without an invoice number the job's number stands in: job 1042 gives "Job #1042".
  const data = {
    paymentId: payment.id,
    customerName: jobContactRow(job)?.name || job.customer.name,
    customerEmail: email.trim(),
    invoiceNumber: invoice?.number || `Job #${job.jobNumber}`,
    service: job.nameForCustomer,
    amountPaid: payment.amount,
    asCredit: payment.asCredit,
    paidAt: payment.date,
    squarePaymentId: payment.reference || null,
    publicToken: invoice?.publicToken ?? null,
  }
  const call = { action: 'payment_receipt', businessId: BUSINESS_ID, data }
  const options = { fallback: 'Failed to send receipt.', errorInAnswer: true }
  // The list tells one receipt from another: the same payment to another address, or with another
  // tip, gives a different list. It holds the trimmed address, so stray spaces make no difference.
  await sendMessage('send-email', call, options, [
    'receipt',
    payment.id,
    payment.amount,
    payment.tip,
    data.customerEmail,
  ])
  // Reached only when sending didn't throw, so a failed mail leaves no line in the activity.
  logJobActivity(job, `Receipt resent — to ${data.customerEmail}`)
}

/** All payments of an invoice's job, or a single one. */
export type ReceiptOf = { token: string } | { paymentId: string }

/** Hands the person the receipt as a PDF, and tells them when it can't. */
export async function saveReceipt(of: ReceiptOf): Promise<void> {
  // The first eight characters of the token or id go into the file name: "a1b2c3d4-e5f6" gives
  // "receipt-a1b2c3d4.pdf".
  const id = 'token' in of ? of.token : of.paymentId
  try {
    await saveFile(`receipt-${id.slice(0, 8)}.pdf`, await receiptFile(of))
  } catch (error) {
    console.error('[Receipt] Download failed:', error)
    showToast('Could not generate receipt PDF.', 'error')
  }
}

async function receiptFile(of: ReceiptOf): Promise<Blob> {
  const answer = await backEndFetch(`${BACKEND_URL}/functions/v1/generate-receipt-pdf`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${await sessionBearer(db)}` },
    body: JSON.stringify(of),
  })
  // An error status can carry a body too, which would be saved as a PDF without this check.
  if (!answer.ok) throw new Error('Could not generate receipt PDF.')
  return answer.blob()
}
