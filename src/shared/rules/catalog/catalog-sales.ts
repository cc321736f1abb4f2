/*
 * Converts sale fields between stored nulls and the empty texts of a form, checks them against a
 * regular price and words their state on a day. Both conversions read either form, so a draft and
 * a row can be asked the same questions. Whether a sale runs is decided by `inEffect`, which gets
 * the stored form with the regular price. Days are compared as texts, which needs them written
 * year first, with padded months and days.
 */
import { type Day, dateOfDay } from '../time/days.ts'
import { num } from '../values/cents.ts'
import { inEffect } from './price.ts'

/** The sale of a price or an add-on while it is edited: an emptied field is an empty text. */

type Amount = number | string | null | undefined
type Text = string | null | undefined

export interface SaleFields {
  sale_price?: Amount
  sale_on?: boolean | null
  sale_start?: Text
  sale_end?: Text
}

export interface DraftSale {
  sale_price: number | ''
  sale_on: boolean
  sale_start: string
  sale_end: string
}

export interface StoredSale {
  sale_price: number | null
  sale_on: boolean
  sale_start: string | null
  sale_end: string | null
}

/**
 * Zero is not empty: it is a price, while '' is a cleared field.
 */
export function isEmpty(value: unknown): value is null | undefined | '' {
  return value === null || value === undefined || value === ''
}

const dayOf = (date: Text) => (date ?? '').slice(0, 10)

export function draftSale(row: SaleFields): DraftSale {
  return {
    sale_price: isEmpty(row.sale_price) ? '' : num(row.sale_price),
    sale_on: row.sale_on === true,
    sale_start: dayOf(row.sale_start),
    sale_end: dayOf(row.sale_end),
  }
}

export function storedSale(item: SaleFields): StoredSale {
  // `Number('')` is 0, so without the check for emptiness a cleared price would be stored as a
  // sale for nothing.
  return {
    sale_price: isEmpty(item.sale_price) ? null : Number(item.sale_price),
    sale_on: item.sale_on === true,
    sale_start: dayOf(item.sale_start) || null,
    sale_end: dayOf(item.sale_end) || null,
  }
}

/**
 * Null and '' turn into 0 and pass, so callers that need a value ask `isEmpty` as well.
 */
export function isAmount(value: unknown): boolean {
  const amount = Number(value)
  return Number.isFinite(amount) && amount >= 0
}

export function saleError(item: SaleFields, regular: Amount): string | null {
  const start = dayOf(item.sale_start)
  const end = dayOf(item.sale_end)
  if (isEmpty(item.sale_price)) return start || end ? 'Add a sale price, or clear the dates.' : null
  if (!isAmount(item.sale_price)) return 'Sale price must be 0 or more.'
  // An equal price is refused, too: 100 is no sale on 100. Without a regular price there is
  // nothing to compare.
  if (!isEmpty(regular) && Number(item.sale_price) >= Number(regular)) {
    return 'Sale price must be below the regular price.'
  }
  return start && end && end < start ? "Ends can't be before Starts." : null
}

export function saleState(
  item: SaleFields,
  regular: Amount,
  day?: Day,
): { show: boolean; scheduled: boolean; onSale: boolean } {
  const sale = storedSale(item)
  const show = sale.sale_price !== null
  return {
    show,
    scheduled: Boolean(sale.sale_start || sale.sale_end),
    onSale: show && inEffect({ ...sale, price: regular }, day).onSale,
  }
}

/** Clearing the last date hands the sale back to the switch, switched off: it must not start by itself. */
export function setSaleDate<Item extends SaleFields>(item: Item, key: 'sale_start' | 'sale_end', day: string): Item {
  const wasScheduled = Boolean(item.sale_start || item.sale_end)
  item[key] = day
  if (wasScheduled && !item.sale_start && !item.sale_end) item.sale_on = false
  return item
}

/** What a sale with dates does on a day. */
export function saleStatus(sale: SaleFields, regular: Amount, today: Day): string {
  const { sale_start: start, sale_end: end } = sale
  if (saleState(sale, regular, today).onSale) {
    return end ? `Scheduled · on sale until ${shortDay(end)}` : 'Scheduled · on sale now'
  }
  if (start && start > today) return `Scheduled · starts ${shortDay(start)}`
  // A price that is not below the regular one ends here as plain 'Scheduled', even on a day within
  // its dates.
  return end && end < today ? `Scheduled · ended ${shortDay(end)}` : 'Scheduled'
}

const shortDay = (day: Day) => dateOfDay(day)?.toLocaleDateString('en-US', { month: 'short', day: 'numeric' }) ?? ''
