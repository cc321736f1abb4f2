import { packageLabel } from '../../src/shared/rules/catalog-names.ts'
import { type Call, FileAnswer, Refusal, type ServerFunction } from './call.ts'
import { addressOf, dayText, moneyText, todayOf } from './lib/business.ts'
import { text } from './lib/fields.ts'
import { type Invoice, invoiceNumber } from './lib/invoices.ts'
import { jobNumberText, jobToTellOf, serviceOf } from './lib/jobs.ts'
import { onePagePdf, PAGE, type PdfText } from './lib/pdf.ts'
import { callerOnJob } from './lib/people.ts'
import { find, rowOf } from './lib/rows.ts'

interface Payment {
  id: string
  business_id: string
  job_id: string
  amount: number
  payment_method: string
  payment_date: string | null
  reference_number: string | null
}

interface Totals {
  subtotal: number
  addons_total: number
  price_override: number | null
  discount_total: number
  fees_total: number
  tax_total: number
  total: number
  balance_due: number
}

const LEFT = 56
const RIGHT = PAGE.width - LEFT
const TABLE_TOP = 250
const ROW = 18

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
  const { jobId, invoice, payment } = await asked(call)
  const { job, business, customer, recipients } = await jobToTellOf(call.db, jobId)
  const money = (amount: number) => moneyText(business, amount)
  const totals = job as typeof job & Totals
  const lines = await find<{ name: string; qty: number; unit_price: number }>(
    call.db,
    'job_items',
    'job_id = $1 order by sort',
    [job.id],
  )
  const sold = lines.length
    ? lines.map((line): [string, number] => [
        line.qty > 1 ? `${packageLabel(line.name)} × ${line.qty}` : packageLabel(line.name),
        line.qty * line.unit_price,
      ])
    : [[serviceOf(job), totals.subtotal + totals.addons_total] as [string, number]]
  const listed = totals.subtotal + totals.addons_total

  const amounts: [label: string, amount: number, shown: boolean][] = [
    ...sold.map(([name, amount]): [string, number, boolean] => [name, amount, true]),
    ['Price adjustment', (totals.price_override ?? listed) - listed, totals.price_override !== null],
    ['Discounts', -totals.discount_total, totals.discount_total > 0],
    ['Fees', totals.fees_total, totals.fees_total > 0],
    ['Tax', totals.tax_total, totals.tax_total > 0],
    ['Total', totals.total, true],
    [`Payment (${payment?.payment_method})`, payment?.amount ?? 0, payment !== undefined],
    ['Balance due', totals.balance_due, true],
  ]
  const rows = amounts.filter(([, , shown]) => shown)
  const step = Math.min(ROW, (PAGE.height - TABLE_TOP - 60) / rows.length)

  const left = (y: number, content: string, style: Partial<PdfText> = {}) => ({ x: LEFT, y, text: content, ...style })
  const date = dayText(business, payment ? payment.payment_date : todayOf(business))
  const page: PdfText[] = [
    left(70, business.name, { size: 18, bold: true }),
    left(88, addressOf(business)),
    left(102, [business.phone, business.email].filter(Boolean).join('  ')),
    left(140, 'Receipt', { size: 14, bold: true }),
    left(158, [invoice && invoiceNumber(invoice), `Job ${jobNumberText(job)}`, date].filter(Boolean).join('  ')),
    left(186, customer?.full_name || recipients.name, { bold: true }),
    left(200, job.vehicle ?? ''),
    left(214, payment?.reference_number ? `Reference: ${payment.reference_number}` : ''),
    ...rows.flatMap(([label, amount], index) => {
      const style = { y: TABLE_TOP + index * step, size: Math.min(10, step * 0.75), bold: label === 'Total' }
      return [
        { x: LEFT, text: label, ...style },
        { x: RIGHT, text: money(amount), right: true, ...style },
      ]
    }),
  ]
  return new FileAnswer('application/pdf', onePagePdf(page))
}

export default receipt
