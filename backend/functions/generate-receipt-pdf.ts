/*
 * Builds the PDF receipt of a job, either for an invoice or for a single payment. The request is
 * first resolved to a job plus one of these two, and that choice sets the title, the date and
 * which payments the model is built from. The model's parts are then turned into groups of lines
 * for the PDF, and the result goes back as a file.
 */
import { colourOr, PRIMARY } from '../../src/shared/rules/invoices/document-colours.ts'
import {
  businessLines,
  countedName,
  customerLines,
  type DocumentLine,
  money,
  paymentLines,
  totalLines,
} from '../../src/shared/rules/invoices/document-lines.ts'
import type { InvoiceModel } from '../../src/shared/rules/invoices/invoice-model.ts'
import { becameCredit, tipsAfter } from '../../src/shared/rules/money/receipt-choice.ts'
import { num } from '../../src/shared/rules/values/cents.ts'
import { type Call, FileAnswer, Refusal, type ServerFunction } from './call.ts'
import { datedText, todayOf } from './lib/business.ts'
import { text } from './lib/fields.ts'
import type { Invoice } from './lib/invoices.ts'
import { invoiceOfJob } from './lib/job-invoice.ts'
import { type ReceiptLine, receiptPdf } from './lib/pdf.ts'
import { callerOnJob } from './lib/people.ts'
import { find, rowOf } from './lib/rows.ts'

interface Payment {
  id: string
  business_id: string
  job_id: string
  amount: number
  payment_method: string
  payment_type: string | null
  payment_date: string | null
  created_at: string
  notes: string | null
  invoice_id: string | null
}

/** Whoever holds an invoice's link may have its receipt; a payment's needs the right to see payments. */
async function asked(call: Call): Promise<{ jobId: string; invoice?: Invoice; payment?: Payment }> {
  // A token wins over a payment id: when one is given, the payment is never looked at, and an
  // unknown token ends in a 404.
  const token = text(call.body.token)
  if (token) {
    const [invoice] = await find<Invoice>(call.db, 'invoices', 'public_token = $1', [token])
    if (!invoice) throw new Refusal(404, 'Not found.')
    return { jobId: invoice.job_id, invoice }
  }
  // The payment is read before the right is checked, because its job and business decide which
  // right applies.
  const payment = await rowOf<Payment>(call.db, 'payments', call.body.paymentId)
  await callerOnJob(call, { id: payment.job_id, business_id: payment.business_id }, 'payments.view')
  return { jobId: payment.job_id, payment }
}

const receipt: ServerFunction = async (call) => {
  const { jobId, invoice, payment } = await asked(call)
  const payments = await find<Payment>(call.db, 'payments', 'job_id = $1', [jobId])
  // A payment's receipt also covers the tips that belong to it. For an invoice this stays
  // undefined, so no choice of payments is passed on.
  const only = payment && [payment, ...tipsAfter(payment, payments)].map(({ id }) => id)
  const invoiceId = payment ? payment.invoice_id : invoice?.id
  const { business, job, model } = await invoiceOfJob(call.db, jobId, { invoiceId, payments: only })
  const { biz, billTo, service, hide } = model
  const jobNumber = `Job #${job.jobNumber}`
  // A payment without its own date falls back to when it was recorded. An invoice's receipt
  // carries today's date at the business.
  const date = datedText(business, payment ? payment.payment_date || payment.created_at : todayOf(business))
  // The set keeps the heading from repeating itself: for job 12 without an invoice number both
  // entries read "Job #12", and one is printed.
  const file = await receiptPdf({
    business: { name: business.name, details: businessLines(model), colour: colourOr(biz?.primary, PRIMARY) },
    title: titleOf(payment),
    facts: [
      ...new Set([model.number || jobNumber, jobNumber]),
      date,
      ...(job.status === 'Cancelled' ? ['This job was cancelled.'] : []),
    ],
    customer: [billTo?.name, ...customerLines(model), service?.vehicle].flatMap((line) => line || []),
    groups: [
      ...soldLines(model),
      // What was paid is what the receipt is for, whatever else the business hides.
      { lines: hide?.pricing ? [] : [...totalLines(model), balance(model)].map(written) },
      { title: payment ? 'This payment' : 'Payments', lines: paymentLines(model).map(written) },
    ],
  })
  return new FileAnswer('application/pdf', file)
}

function titleOf(payment?: Payment): string {
  // A negative amount is money going back, so -20 is titled as store credit or a refund, while 0
  // and above stay a receipt.
  if (!payment || payment.amount >= 0) return 'Receipt'
  return becameCredit({ ...payment, method: payment.payment_method }) ? 'Store credit' : 'Refund'
}

const written = ({ kind, ...line }: DocumentLine): ReceiptLine => ({ ...line, strong: kind === 'total' })

/**
 * A due of 25 reads "Amount due"; zero or less reads "Balance".
 */
const balance = ({ due }: InvoiceModel): DocumentLine => ({
  label: num(due) > 0 ? 'Amount due' : 'Balance',
  amount: money(due),
  kind: 'total',
})

/** By vehicle, where there are several. */
function soldLines({ items = [], hide = {} }: InvoiceModel): { title?: string; lines: ReceiptLine[] }[] {
  const groups: { title?: string; lines: ReceiptLine[] }[] = []
  for (const { group, name, qty, amount } of items) {
    // An item with a group is a heading: it opens a new group and adds no line. Lines that come
    // before a heading get an untitled group, so the push below finds one in every case.
    if (group !== undefined || !groups.length) groups.push({ title: group, lines: [] })
    if (group !== undefined) continue
    const label = countedName({ name, qty: hide.qty ? 1 : qty })
    groups.at(-1)!.lines.push({ label, amount: hide.pricing ? undefined : money(amount) })
  }
  // A lone group loses its title, since there is nothing to tell it apart from.
  return groups.length > 1 ? groups : groups.map(({ lines }) => ({ lines }))
}

export default receipt
