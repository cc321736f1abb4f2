import { packageLabel } from '../../src/shared/rules/catalog/catalog-names.ts'
import { colourOr, PRIMARY } from '../../src/shared/rules/invoices/document-colours.ts'
import { type JobCharge, type JobDiscount, totalRows } from '../../src/shared/rules/money/job-totals.ts'
import { becameCredit, tipsAfter } from '../../src/shared/rules/money/receipt-choice.ts'
import { formatPhoneUS } from '../../src/shared/rules/values/phone.ts'
import { objectOf } from '../../src/shared/rules/values/stored.ts'
import { type Call, FileAnswer, Refusal, type ServerFunction } from './call.ts'
import { addressOf, type Business, datedText, moneyText, todayOf } from './lib/business.ts'
import { text } from './lib/fields.ts'
import { type Invoice, invoiceNumber } from './lib/invoices.ts'
import { type Job, jobNumberText, jobToTellOf, serviceOf } from './lib/jobs.ts'
import { type ReceiptLine, receiptPdf } from './lib/pdf.ts'
import { callerOnJob } from './lib/people.ts'
import { type Database, find, rowOf } from './lib/rows.ts'

interface Payment {
  id: string
  business_id: string
  job_id: string
  amount: number
  payment_method: string
  payment_type: string | null
  payment_date: string | null
  created_at: string
  reference_number: string | null
  notes: string | null
}

interface Line {
  name: string
  qty: number
  unit_price: number
}

type SoldJob = Job & {
  subtotal: number
  addons_total: number
  price_override: number | null
  price_override_reason: string | null
}

/** Whoever holds an invoice's link may have its receipt; a payment's needs the right to see payments. */
async function asked(call: Call): Promise<{ jobId: string; invoice?: Invoice; payment?: Payment }> {
  const token = text(call.body.token)
  if (token) {
    const [invoice] = await find<Invoice>(call.db, 'invoices', 'public_token = $1', [token])
    if (!invoice) throw new Refusal(404, 'Not found.')
    return { jobId: invoice.job_id, invoice }
  }
  const payment = await rowOf<Payment>(call.db, 'payments', call.body.paymentId)
  await callerOnJob(call, { id: payment.job_id, business_id: payment.business_id }, 'payments.view')
  return { jobId: payment.job_id, payment }
}

const receipt: ServerFunction = async (call) => {
  const { db } = call
  const { jobId, invoice, payment } = await asked(call)
  const { job, business, customer, recipients } = await jobToTellOf(db, jobId)
  const payments = await find<Payment>(db, 'payments', 'job_id = $1 order by created_at, id', [jobId])
  const file = await receiptPdf({
    business: {
      name: business.name,
      details: [addressOf(business), [formatPhoneUS(business.phone), business.email].filter(Boolean).join(' · ')],
      colour: colourOr(business.primary_color, PRIMARY),
    },
    title: titleOf(payment),
    facts: [invoice ? invoiceNumber(business, invoice) : '', `Job ${jobNumberText(job)}`, dateOf(business, payment)],
    customer: [customer?.full_name || recipients.name, job.vehicle ?? ''],
    groups: [
      { lines: await soldLines(db, business, job as SoldJob) },
      { lines: await totalLines(db, business, job as SoldJob, payments) },
      {
        title: payment ? 'This payment' : 'Payments',
        lines: (payment ? [payment, ...tipsAfter(payment, payments)] : payments).map((one) =>
          paymentLine(business, one),
        ),
      },
    ],
  })
  return new FileAnswer('application/pdf', file)
}

function titleOf(payment?: Payment): string {
  if (!payment || payment.amount >= 0) return 'Receipt'
  return becameCredit(payment) ? 'Store credit' : 'Refund'
}

const dateOf = (business: Business, payment?: Payment) =>
  datedText(business, payment ? payment.payment_date || payment.created_at : todayOf(business))

async function soldLines(db: Database, business: Business, job: SoldJob): Promise<ReceiptLine[]> {
  const lines = await find<Line>(db, 'job_items', 'job_id = $1 order by sort', [job.id])
  // Jobs from before lines existed.
  if (!lines.length) lines.push({ name: serviceOf(job), qty: 1, unit_price: job.subtotal + job.addons_total })
  return lines.map(({ name, qty, unit_price }) => ({
    label: qty > 1 ? `${packageLabel(name)} × ${qty}` : packageLabel(name),
    amount: moneyText(business, qty * unit_price),
  }))
}

async function totalLines(
  db: Database,
  business: Business,
  job: SoldJob,
  payments: readonly Payment[],
): Promise<ReceiptLine[]> {
  const { price_override, price_override_reason: reason } = job
  const { show_zero, enabled } = objectOf(business.tax_prefs)
  const rows = totalRows(
    {
      status: job.status,
      subtotal: job.subtotal,
      addonsTotal: job.addons_total,
      priceOverride: price_override === null ? null : { overridePrice: price_override, reason },
      discounts: await find<JobDiscount>(db, 'job_discounts', 'job_id = $1 order by created_at, id', [job.id]),
      charges: await find<JobCharge>(db, 'job_charges', 'job_id = $1 order by created_at, id', [job.id]),
      total: job.total,
      payments: payments.map(({ payment_type, amount }) => ({ label: payment_type, amount })),
    },
    { showZeroTax: show_zero === true, taxEnabled: enabled === true },
  )
  return rows.map(({ kind, label, amount }) => ({
    label,
    amount: moneyText(business, amount),
    strong: kind === 'total' || kind === 'due',
  }))
}

function paymentLine(business: Business, payment: Payment): ReceiptLine {
  const { payment_type, payment_method, reference_number: reference, amount } = payment
  return {
    label: becameCredit(payment)
      ? `${dateOf(business, payment)} · Moved to store credit`
      : [dateOf(business, payment), payment_type || 'Payment', payment_method].join(' · '),
    note: reference ? `Reference ${reference}` : undefined,
    amount: moneyText(business, amount),
  }
}

export default receipt
