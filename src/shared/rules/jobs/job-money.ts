import { balanceDue, totalPaid } from '../money/job-balance.ts'
import { num, round2 } from '../values/cents.ts'
import { normalizeStatus } from './job-status.ts'

/**
 * A job's money by its stored totals, also of jobs from before their services were lines. What stands between a subtotal and
 * what is due: src/shared/rules/money/job-totals.ts.
 */

type Text = string | null | undefined
type Amount = number | string | null | undefined

export interface JobWithMoney {
  service?: Text
  subtotal?: Amount
  /** Old jobs keep plain names. */
  addons?: readonly (string | { name?: Text; price?: Amount })[] | null
  addonsTotal?: Amount
  total?: Amount
  payments?: readonly { label?: Text; amount?: Amount }[] | null
  discounts?: readonly DiscountLine[] | null
  priceOverride?: { reason?: Text; originalTotal?: Amount } | null
}

export interface DiscountLine {
  id?: Text
  source?: Text
  name?: Text
  amount?: Amount
  created_by?: Text
  createdBy?: Text
}

export interface MoneyRow {
  name: string
  qty: number
  unit: number
  total: number
}

export interface JobMoneySummary {
  rows: MoneyRow[]
  subtotal: number
  /** As stored: discounts are taken off and a price adjustment is applied. */
  total: number
  paid: number
  due: number
  discounts: { id: Text; source: Text; name: Text; amount: number; createdBy: string }[]
  discountTotal: number
  override: { reason: string; original: number } | null
}

export function lineItems(job: JobWithMoney): JobMoneySummary {
  const addons = (job.addons ?? []).map((addon) =>
    typeof addon === 'string' ? moneyRow(addon, 0) : moneyRow(addon.name || '', addon.price),
  )
  // Plain names carry no price, so the rows may hold less than the add-on money.
  const gap = round2(dollars(job.addonsTotal) - sumOf(addons, (row) => row.total))
  const rows = [moneyRow(job.service || 'Service', job.subtotal), ...addons]
  if (gap > 0) rows.push(moneyRow('Add-ons', gap))

  const discounts = (job.discounts ?? []).map((line) => ({
    id: line.id,
    source: line.source,
    name: line.name,
    amount: dollars(line.amount),
    createdBy: line.created_by || line.createdBy || '',
  }))
  const override = job.priceOverride
  return {
    rows,
    subtotal: sumOf(rows, (row) => row.total),
    total: dollars(job.total),
    paid: totalPaid(job),
    due: balanceDue(job),
    discounts,
    discountTotal: sumOf(discounts, (line) => line.amount),
    override: override ? { reason: override.reason || '', original: dollars(override.originalTotal) } : null,
  }
}

export function customerMoney<J extends { status?: Text }>(
  jobs: readonly J[],
  balanceOf: (job: J) => unknown,
): { jobs: number; due: number } {
  const live = jobs.filter((job) => normalizeStatus(job.status) !== 'Cancelled')
  return { jobs: live.length, due: sumOf(live, (job) => Math.max(0, num(balanceOf(job)))) }
}

/** In whole cents, and 0 for what is no amount. */
function dollars(amount: Amount): number {
  return round2(num(amount))
}

function sumOf<T>(list: readonly T[], amountOf: (entry: T) => number): number {
  return round2(list.reduce((sum, entry) => sum + amountOf(entry), 0))
}

function moneyRow(name: string, price: Amount): MoneyRow {
  const amount = dollars(price)
  return { name, qty: 1, unit: amount, total: amount }
}
