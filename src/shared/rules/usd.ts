import { num } from './cents.ts'

const format = new Intl.NumberFormat('en-US', { style: 'currency', currency: 'USD' })

/** Priced offers show "$1,234.50" whatever format the business chose for its own screens. */
export function usd(amount: unknown): string {
  return format.format(num(amount))
}
