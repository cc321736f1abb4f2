import type { Day } from '../time/days.ts'
import { businessDay } from '../time/tz.ts'

/**
 * What a catalog row costs on a day. The back end prices bookings and invoices with the same function. A job's line keeps
 * the price of the day on which it was added: src/shared/job-builder/lines.ts.
 */

export { today } from '../time/tz.ts'

type Amount = number | string | null | undefined

export interface PricedRow {
  price?: Amount
  sale_price?: Amount
  sale_on?: boolean | null
  sale_start?: string | null
  sale_end?: string | null
}

export interface PriceInEffect {
  /** Null when the row has no price. */
  price: number | null
  /** The catalog price while on sale. */
  regular: number | null
  onSale: boolean
}

/** Sale dates, once given, decide alone; the switch counts only without them. Both ends are included. */
export function inEffect(row: PricedRow | null | undefined, day?: Day | null): PriceInEffect {
  const price = priceOf(row?.price)
  const sale = priceOf(row?.sale_price)
  const regular = { price, regular: null, onSale: false }
  if (price === null || sale === null || sale >= price) return regular

  const start = row?.sale_start?.slice(0, 10)
  const end = row?.sale_end?.slice(0, 10)
  let onSale = row?.sale_on === true
  if (start || end) {
    const on = day || businessDay()
    onSale = (!start || on >= start) && (!end || on <= end)
  }
  return onSale ? { price: sale, regular: price, onSale } : regular
}

/** Null where no price is set. The nudge lifts half cents that binary numbers store a little too low, such as 1.005. */
function priceOf(value: Amount): number | null {
  if (value === null || value === undefined || value === '') return null
  const amount = Number(value)
  if (!Number.isFinite(amount)) return null
  return Math.round(amount * 100 + (amount < 0 ? -1e-9 : 1e-9)) / 100
}
