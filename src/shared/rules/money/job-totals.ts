import { num, round2 } from '../values/cents.ts'
import { compareText } from '../values/text.ts'
import { percentText } from '../values/typed-amount.ts'
import { lineLabel } from './discount.ts'
import { amountOwed, balanceDue, type PaidJob, totalPaid } from './job-balance.ts'

/**
 * The lines from a job's subtotal to what is due, as every screen, mail and document shows them.
 * The database works out their amounts: `app.reprice` in backend/schema/procedures/job-pricing.sql.
 */

type Text = string | null | undefined
type Amount = number | string | null | undefined

export interface PricedJob extends PaidJob {
  subtotal?: Amount
  addonsTotal?: Amount
  priceOverride?: { overridePrice?: Amount; reason?: Text } | null
  discounts?: readonly JobDiscount[] | null
  charges?: readonly JobCharge[] | null
}

export interface JobDiscount {
  id?: Text
  /** `refund` for the part of the price that a refund took off. */
  kind?: Text
  source?: Text
  name?: Text
  amount?: Amount
  created_by?: Text
}

export interface JobCharge {
  id?: Text
  /** `fee` or `tax`, or `site` for what the work on site added. */
  kind?: Text
  name?: Text
  mode?: Text
  value?: Amount
  amount?: Amount
  created_at?: Text
}

export interface TotalRow {
  kind: 'subtotal' | 'adjustment' | 'discount' | 'fee' | 'tax' | 'total' | 'paid' | 'due'
  /** The stored discount or charge behind the row. */
  id?: string
  label: string
  /** What the row adds to the price; negative for what it takes off. */
  amount: number
}

export interface TotalOptions {
  /** A tax of nothing is named too; for a job without a tax line only while the business charges tax. */
  showZeroTax?: boolean
  taxEnabled?: boolean
  /** Staff also see why a price was agreed, how a discount came about, who gave it and what a fee is a percentage of. */
  forStaff?: boolean
}

export function totalRows(job: PricedJob, options: TotalOptions = {}): TotalRow[] {
  const subtotal = round2(num(job.subtotal) + num(job.addonsTotal))
  return [
    { kind: 'subtotal', label: 'Subtotal', amount: subtotal },
    ...adjustment(job, subtotal, options),
    ...(job.discounts ?? []).map((line) => discountRow(line, options)),
    ...charges(job, 'fee').map((fee) => chargeRow('fee', feeLabel(fee, options), fee)),
    ...taxRows(job, options),
    ...charges(job, 'site').map(siteRow),
    { kind: 'total', label: 'Total', amount: round2(num(job.total)) },
    { kind: 'paid', label: 'Paid', amount: totalPaid(job) },
    { kind: 'due', label: 'Amount due', amount: options.forStaff ? balanceDue(job) : amountOwed(job) },
  ]
}

function adjustment({ priceOverride }: PricedJob, subtotal: number, { forStaff }: TotalOptions): TotalRow[] {
  if (!priceOverride) return []
  const amount = round2(num(priceOverride.overridePrice) - subtotal)
  const label = ['Price adjusted', forStaff && priceOverride.reason].filter(Boolean).join(' — ')
  return amount ? [{ kind: 'adjustment', label, amount }] : []
}

function discountRow(line: JobDiscount, { forStaff }: TotalOptions): TotalRow {
  const [name, domain] = (line.created_by ?? '').split('@')
  const who = forStaff && domain && line.kind !== 'refund' ? name : null
  // How a discount came about is nothing to customers; a code is what they know it by.
  const label = forStaff || line.source === 'code' ? lineLabel(line, who) : (line.name ?? '')
  return { kind: 'discount', id: line.id ?? undefined, label, amount: 0 - amountOf(line) }
}

function taxRows(job: PricedJob, { showZeroTax, taxEnabled }: TotalOptions): TotalRow[] {
  const taxes = charges(job, 'tax')
  if (!taxes.length) return showZeroTax && taxEnabled ? [{ kind: 'tax', label: 'Tax', amount: 0 }] : []
  return taxes
    .filter((tax) => showZeroTax || amountOf(tax))
    .map((tax) => chargeRow('tax', `Tax ${percentText(num(tax.value))}%`, tax))
}

function feeLabel({ name, mode, value }: JobCharge, { forStaff }: TotalOptions): string {
  return `${name ?? ''}${forStaff && mode === 'percent' ? ` (${percentText(num(value))}%)` : ''}`
}

function chargeRow(kind: 'fee' | 'tax', label: string, charge: JobCharge): TotalRow {
  return { kind, id: charge.id ?? undefined, label, amount: amountOf(charge) }
}

/** It has no tax, and what a refund took off it can't be charged again. */
function siteRow({ id, name, amount }: JobCharge): TotalRow {
  return { kind: 'fee', id: (num(amount) > 0 && id) || undefined, label: name ?? '', amount: round2(num(amount)) }
}

function charges(job: PricedJob, kind: 'fee' | 'tax' | 'site'): JobCharge[] {
  const own = (job.charges ?? []).filter((charge) => charge.kind === kind)
  return own.sort((a, b) => compareText(a.created_at, b.created_at))
}

const amountOf = (line: { amount?: Amount }) => round2(Math.abs(num(line.amount)))
