import { type Contact, termsLabel } from '../customers/contacts.ts'
import { lineItems } from '../jobs/job.ts'
import { groupByVehicle, saleRegular } from '../jobs/job-items.ts'
import { amountOwed, balanceDue, getPaymentStatus, totalPaid } from '../money/job-balance.ts'
import { type PricedJob, totalRows } from '../money/job-totals.ts'
import { type MadePayment, paymentName } from '../money/receipt-choice.ts'
import { type Day, dateOfDay } from '../time/days.ts'
import * as TovrenaTZ from '../time/tz.ts'
import { num, round2 } from '../values/cents.ts'
import { formatListDate } from '../values/locale.ts'
import { formatPhoneUS } from '../values/phone.ts'
import { textOf } from '../values/stored.ts'
import { joined } from '../values/text.ts'
import { typeToday } from '../vehicles/priced-type.ts'
import { dueDay } from './due-day.ts'
import { type InvoicedJob, isReceipt, type JobInvoice } from './invoices-of-job.ts'
import { invoiceStateOf } from './job-invoice.ts'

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
  service?: {
    vehicle?: string
    vehicleSub?: string
    location?: string
    /** The location is the business's own. */
    atShop?: boolean
    tech?: string
    when?: string
  }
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
  locationType?: Text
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
  /** The one that the document shows; without one, it is as it would go out today. */
  invoice?: (JobInvoice & { number?: Text; issueDate?: Date | null }) | null
  customer?: { name?: Text; phone?: Text; email?: Text } | null
  customerType?: Text
  /** What the page knows around the job. */
  around: {
    vehicles: readonly Vehicle[]
    /** Where the job is done, on one line. */
    place: string
    people: readonly string[]
    /** Whom the job is done with, where that isn't the customer. */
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
  const today = TovrenaTZ.businessDay(TovrenaTZ.of(settings))
  const moment = issuedAt(job)
  const issued = moment ? TovrenaTZ.businessDay(TovrenaTZ.of(settings), moment) : today
  return {
    layout: 'paper',
    label: 'INVOICE',
    number: invoice?.number || (job.jobNumber ? `Job #${job.jobNumber}` : ''),
    state: stateOf(job, today),
    biz: businessOf(settings),
    meta: {
      issued: dateText(dateOfDay(issued)),
      due: dateText(dateOfDay(dueOn(job, issued))) || 'On receipt',
      serviceDate: dateText(day),
      paidOn: dateText(job.payments?.findLast(({ amount }) => num(amount) > 0)?.date),
    },
    billTo: billTo(job),
    service: {
      vehicle: known(job.vehicle),
      vehicleSub: typeToday(known(job.vehicleType)),
      location: around.place,
      atShop: job.locationType === 'shop',
      tech: around.people.length ? `Tech: ${around.people.join(', ')}` : '',
    },
    items: job.items?.length ? soldItems(job.items, around.vehicles) : oldItems(job),
    lines: rows
      .filter(({ kind }) => ['adjustment', 'discount', 'fee', 'tax'].includes(kind))
      .map(({ label, amount }) => ({ label, amount })),
    subtotal: rows.find(({ kind }) => kind === 'subtotal')?.amount,
    total: round2(num(job.total)),
    paid: totalPaid(job),
    due: amountOwed(job),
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

/** A receipt is as old as its payment: what is still due beside it is asked for when that is sent. */
function issuedAt(job: JobToInvoice): Date | null | undefined {
  const { invoice } = job
  if (!invoice || !isReceipt(invoice) || amountOwed(job) === 0) return invoice?.issueDate
  return invoice.sentAt ? new Date(invoice.sentAt) : null
}

/** Where nobody was sent this document, nothing else was agreed than what the customer usually has. */
const dueOn = ({ invoice, customerType, around }: JobToInvoice, issued: Day) =>
  invoice?.sentAt || invoice?.dueBy
    ? invoice.dueBy?.slice(0, 10)
    : dueDay({ ...around.company, customer_type: customerType }, issued)

/** Screens show a dash for a vehicle that nobody named. */
const known = (text: Text) => (text === '—' ? '' : (text ?? ''))

/** The receipt of a deposit is paid, but the job is not. */
function stateOf(job: JobToInvoice, today: Day): string {
  const state = invoiceStateOf(job, job.invoice, today)
  const status = getPaymentStatus(job)
  if ((state === 'paid' || status === 'Paid in Full') && balanceDue(job) === 0) return 'paid'
  if (state === 'past_due') return state
  // What is owed again is asked for again.
  if (state === 'refunded' && status === 'Refunded') return 'refunded'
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
  if (customerType !== 'business') {
    return contact
      ? { name: textOf(contact.name), phone: formatPhoneUS(contact.phone), email: contact.email ?? '' }
      : { name, phone, email }
  }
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
