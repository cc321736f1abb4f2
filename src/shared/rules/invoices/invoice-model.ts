import { type Contact, daysToPay, termsLabel } from '../customers/contacts.ts'
import { lineItems } from '../jobs/job.ts'
import { groupByVehicle, saleRegular } from '../jobs/job-items.ts'
import { type Adjustment, sumOf } from '../money/asked.ts'
import { amountOwed, balanceWith, getPaymentStatus, surplus, totalPaid } from '../money/job-balance.ts'
import { type PricedJob, totalRows } from '../money/job-totals.ts'
import { type MadePayment, paymentName } from '../money/receipt-choice.ts'
import { dateOfDay, datePlusDays } from '../time/days.ts'
import * as TovrenaTZ from '../time/tz.ts'
import { num, round2 } from '../values/cents.ts'
import { formatListDate } from '../values/locale.ts'
import { formatPhoneUS } from '../values/phone.ts'
import { textOf } from '../values/stored.ts'
import { joined } from '../values/text.ts'
import { getInvoiceStatus, type InvoicedJob, type JobInvoice } from './job-invoice.ts'

/** What an invoice document says. Every part may be missing; amounts are dollars, dates are texts already. */
export interface InvoiceModel {
  /** `paper` to print; anything else is the narrow form of the pay page. */
  layout?: string
  label?: string
  number?: string
  /** `paid`, `refunded`, `cancelled` and `past_due` change what is shown. */
  state?: string
  biz?: {
    name?: string
    logoUrl?: string
    phone?: string
    email?: string
    website?: string
    addressLine?: string
    primary?: string
    secondary?: string
  }
  meta?: { issued?: string; due?: string; serviceDate?: string; paidOn?: string }
  billTo?: {
    name?: string
    phone?: string
    email?: string
    /** Marks a company, which also shows what follows. */
    company?: string
    attention?: string
    address?: string
    ein?: string
    terms?: string
  }
  service?: { vehicle?: string; vehicleSub?: string; location?: string; tech?: string; when?: string }
  items?: InvoiceItem[]
  /** What stands between subtotal and total, signed. */
  lines?: { label: string; amount: number }[]
  subtotal?: number
  total?: number
  paid?: number
  due?: number
  payments?: { date?: string; label?: string; amount?: number; reference?: string }[]
  terms?: string
  hide?: { qty?: boolean; pricing?: boolean; due?: boolean; bizAddress?: boolean; customerInfo?: boolean }
}

export interface InvoiceItem {
  /** Makes the row a heading, such as a vehicle. */
  group?: string
  name?: string
  sub?: string
  qty?: number
  price?: number
  amount?: number
  /** The regular unit price of a line on sale. */
  regular?: number | null
}

type Text = string | null | undefined
type Vehicle = NonNullable<Parameters<typeof groupByVehicle>[1]>[number]

interface Payment extends MadePayment {
  date?: Date | null
}

export interface JobToInvoice extends PricedJob, InvoicedJob {
  jobNumber?: Text
  date?: Date | null
  undated?: boolean
  service?: Text
  total?: number | string | null
  vehicle?: Text
  vehicleType?: Text
  items?: readonly {
    name: string
    kind: string
    qty: number
    unit_price: number
    regular_price?: number | null
    vehicle_id?: Text
  }[]
  addons?: readonly { name: string; price: number }[]
  payments?: readonly Payment[] | null
  invoice?: (JobInvoice & { number?: Text; issueDate?: Date | null; dueDate?: Date | null }) | null
  customer?: { name?: Text; phone?: Text; email?: Text } | null
  customerType?: Text
  /** What the page knows around the job. */
  around: {
    vehicles: readonly Vehicle[]
    /** Where the job is done, on one line. */
    place: string
    people: readonly string[]
    /** The company's contact for this job. */
    contact?: Contact | null
    /** The customer's own row. */
    company?: { ein?: Text; billing_address?: Text; payment_terms?: Text } | null
  }
}

export interface InvoicePrefs {
  pdf?: Partial<Record<'hide_business_address' | 'hide_customer_info' | 'hide_pricing' | 'hide_qty_unit', boolean>> & {
    memo?: string
  }
  tax?: { enabled?: boolean; show_zero?: boolean }
}

/** The invoice of a job with the amounts that every screen shows for it. */
export function invoiceModel(
  job: JobToInvoice,
  settings: Readonly<Record<string, unknown>> | null | undefined,
  { pdf = {}, tax = {} }: InvoicePrefs = {},
): InvoiceModel {
  const { invoice, around } = job
  const rows = totalRows(job, { showZeroTax: tax.show_zero, taxEnabled: tax.enabled })
  const day = job.undated ? null : job.date
  const adjustments = addedOnSite(job)
  const added = sumOf(adjustments)
  return {
    layout: 'paper',
    label: 'INVOICE',
    number: invoice?.number || (job.jobNumber ? `Job #${job.jobNumber}` : ''),
    state: stateOf(job, added),
    biz: businessOf(settings),
    meta: {
      issued: dateText(invoice?.issueDate && dateOfDay(TovrenaTZ.today(TovrenaTZ.of(settings), invoice.issueDate))),
      due: dateText(invoice?.id ? invoice.dueDate : day && dueAfter(day, job)) || 'On receipt',
      serviceDate: dateText(day),
      paidOn: dateText(job.payments?.findLast(({ amount }) => num(amount) > 0)?.date),
    },
    billTo: billTo(job),
    service: {
      vehicle: known(job.vehicle),
      vehicleSub: known(job.vehicleType),
      location: around.place,
      tech: around.people.length ? `Tech: ${around.people.join(', ')}` : '',
    },
    items: job.items?.length ? soldItems(job.items, around.vehicles) : oldItems(job),
    lines: [
      ...rows
        .filter(({ kind }) => ['adjustment', 'discount', 'fee', 'tax'].includes(kind))
        .map(({ label, amount }) => ({ label, amount })),
      ...adjustments.map(({ description, amount }) => ({ label: description, amount })),
    ],
    subtotal: rows.find(({ kind }) => kind === 'subtotal')?.amount,
    total: round2(num(job.total) + added),
    paid: totalPaid(job),
    due: amountOwed(job, added),
    payments: paymentRows(job.payments ?? []),
    terms: pdf.memo ?? '',
    hide: {
      qty: Boolean(pdf.hide_qty_unit || pdf.hide_pricing),
      pricing: Boolean(pdf.hide_pricing),
      bizAddress: Boolean(pdf.hide_business_address),
      customerInfo: Boolean(pdf.hide_customer_info),
    },
  }
}

/** Papers are kept, so their days have years. */
const dateText = (date: Date | null | undefined) => formatListDate(date, 0)

/** Without an invoice the day of the job stands for the due day, and a company's terms begin with it. */
const dueAfter = (day: Date, { customerType, around }: JobToInvoice) =>
  datePlusDays(day, daysToPay({ ...around.company, customer_type: customerType }, 0))

/** Screens show a dash for a vehicle that nobody named. */
const known = (text: Text) => (text === '—' ? '' : (text ?? ''))

/** Part of the invoice as long as that asks for it, and once it was paid as well. */
function addedOnSite(job: JobToInvoice): readonly Adjustment[] {
  const { status, adjustments = [] } = job.invoice ?? {}
  return status === 'Sent' || surplus(job) >= sumOf(adjustments) ? adjustments : []
}

/** The receipt of a deposit is paid, but the job is not. */
function stateOf(job: JobToInvoice, added: number): string {
  const status = getInvoiceStatus(job)
  if (status === 'Paid' && balanceWith(job, added) === 0) return 'paid'
  if (status === 'Past due') return 'past_due'
  // What is owed again is asked for again.
  if (status === 'Refunded' && getPaymentStatus(job) === 'Refunded') return 'refunded'
  if (job.status === 'Cancelled') return 'cancelled'
  return totalPaid(job) > 0 ? 'partial' : 'unpaid'
}

function businessOf(settings: Readonly<Record<string, unknown>> | null | undefined): InvoiceModel['biz'] {
  const of = (column: string) => textOf(settings?.[column])
  const cityLine = joined([joined([of('city'), of('state')], ', '), of('zip')], ' ')
  return {
    name: of('name'),
    logoUrl: of('logo_url'),
    phone: formatPhoneUS(of('phone')),
    email: of('email'),
    website: of('website').replace(/^https?:\/\//, ''),
    addressLine: joined([of('address'), cityLine], ', '),
    primary: of('primary_color'),
    secondary: of('secondary_color'),
  }
}

function billTo({ customer, customerType, around }: JobToInvoice): InvoiceModel['billTo'] {
  const { contact, company } = around
  const [name, phone, email] = [customer?.name ?? '', formatPhoneUS(customer?.phone), customer?.email ?? '']
  if (customerType !== 'business') return { name, phone, email }
  return {
    name,
    company: name,
    attention: contact?.name ?? '',
    phone: contact ? formatPhoneUS(contact.phone) : phone,
    email: contact ? (contact.email ?? '') : email,
    address: company?.billing_address ?? '',
    ein: company?.ein ?? '',
    terms: termsLabel(company?.payment_terms),
  }
}

function soldItems(items: NonNullable<JobToInvoice['items']>, vehicles: readonly Vehicle[]): InvoiceItem[] {
  return groupByVehicle(items, vehicles).flatMap(({ vehicle, items }) => [
    { group: vehicle ? joined([vehicle.label, vehicle.type]) : 'No vehicle' },
    ...items.map((item) => ({
      name: item.name,
      sub: item.kind === 'addon' ? 'Add-on' : '',
      qty: item.qty,
      price: item.unit_price,
      amount: round2(item.qty * item.unit_price),
      regular: saleRegular(item),
    })),
  ])
}

/** Jobs from before lines existed. */
function oldItems(job: JobToInvoice): InvoiceItem[] {
  const sub = joined([known(job.vehicleType), known(job.vehicle)])
  return lineItems(job).rows.map(({ name, unit, total }, index) => ({
    name,
    sub: index === 0 ? sub : '',
    qty: 1,
    price: unit,
    amount: total,
  }))
}

export const paymentRows = (payments: readonly Payment[]): NonNullable<InvoiceModel['payments']> =>
  payments
    .filter(({ amount }) => num(amount))
    .map((payment) => ({
      date: dateText(payment.date),
      label: paymentName(payment),
      amount: num(payment.amount),
      // A card's is part of its name.
      ...(payment.reference && payment.method !== 'Square' && { reference: payment.reference }),
    }))
