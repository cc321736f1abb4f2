import { contrastOf } from '../settings/brand.ts'

/** The business's colours on invoices, receipts and gift cards, which are light pages whatever theme the screen has. */

export const PRIMARY = '#104872'
export const SECONDARY = '#FF8C00'
export const TEXT = '#1b2430'

/** Settings may hold any text; what is no colour gives way to the standard one. */
export function colourOr(value: unknown, standard: string): string {
  const colour = String(value ?? '').trim()
  return /^#([0-9a-f]{3}|[0-9a-f]{6})$/i.test(colour) ? colour : standard
}

/** White or the dark text colour, whichever reads better on this one; white on what is no colour. */
export function bandInk(colour: unknown): string {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(String(colour ?? '').trim())?.[1]
  if (!digits) return '#ffffff'
  const whole = `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`
  return contrastOf(whole, '#ffffff') >= contrastOf(whole, TEXT) ? '#ffffff' : TEXT
}
