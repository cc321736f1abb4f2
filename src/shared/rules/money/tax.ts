import { num, roundDecimal } from '../values/cents.ts'
import { unreadPercent } from '../values/limits.ts'
import { percentText } from '../values/typed-amount.ts'
import { addedOnSite } from './job-balance.ts'

/**
 * A job's tax: charged on the total after discounts and fees, for the taxable part of its lines.
 * Decided in the database, too: `app.taxed` in backend/schema/procedures/job-pricing.sql.
 */

/** In percent. */
const MOST = 30

/** Why this can't be a rate, or nothing. An empty field is a rate of 0. */
export const rateProblem = (rate: number | null) =>
  unreadPercent(rate) || (Number(rate) < 0 || Number(rate) > MOST ? `Enter a rate from 0 to ${MOST}%.` : '')

export interface TaxableLine {
  qty?: number | string | null
  unit_price?: number | string | null
  /** A line is taxable unless this is false. */
  taxable?: boolean | null
}

export interface TaxableShare {
  all: number
  taxable: number
}

export function taxableShare(items: readonly TaxableLine[] | null | undefined): TaxableShare {
  let all = 0
  let taxable = 0
  for (const item of items ?? []) {
    const amount = num(item.qty) * num(item.unit_price)
    all += amount
    if (item.taxable !== false) taxable += amount
  }
  return { all: roundDecimal(all), taxable: roundDecimal(taxable) }
}

export interface TaxedJob {
  charges?: readonly { kind: string; amount: number }[]
  total?: number | null
  taxTotal?: number | null
  items?: readonly TaxableLine[] | null
}

/** The tax that a rate in percent would put on the job. */
export function taxPreview(job: TaxedJob, rate: number): number {
  const base = num(job.total) - num(job.taxTotal) - addedOnSite(job.charges)
  const { all, taxable } = taxableShare(job.items)
  const taxed = all > 0 && taxable < all ? (base * taxable) / all : base
  return roundDecimal((taxed * rate) / 100)
}

/** Follows a price before its job is made: what the business's tax will add to it. Empty where nothing comes on top. */
export function taxToCome(
  { enabled, rate }: { enabled: boolean; rate: number },
  items?: readonly TaxableLine[] | null,
): string {
  const { all, taxable } = taxableShare(items)
  if (!enabled || !(rate > 0) || rateProblem(rate) || (all > 0 && taxable <= 0)) return ''
  return ` plus ${percentText(rate)}% tax${taxable < all ? ' on taxable items' : ''}`
}
