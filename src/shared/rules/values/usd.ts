import { num } from './cents.ts'

/** Made when first needed: it takes long, and pages load this file at their start. */
let format: Intl.NumberFormat | undefined

/** Priced offers show "$1,234.50" whatever format the business chose for its own screens. */
export function usd(amount: unknown): string {
  format ??= new Intl.NumberFormat('en-US', { style: 'currency', currency: 'USD' })
  return format.format(num(amount))
}
