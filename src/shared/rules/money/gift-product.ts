import { toCents } from '../values/cents.ts'
import { formatNumber } from '../values/locale.ts'

/** Gift cards that online booking sells: what may be set up, and under which category they stand. */

const LEAST = 100
const MOST = 1_000_000

/** "$50, 100 200" as cents; NaN for what is no amount. */
export function typedAmounts(text: string): number[] {
  const pieces = text.split(/[\s,]+/).map((piece) => piece.replace('$', ''))
  return pieces.filter(Boolean).map((piece) => Math.round(Number(piece) * 100))
}

export interface GiftProductForm {
  name: string
  /** As typed. */
  amounts: string
  allowCustom: boolean
  /** Cents; null or NaN while there is no amount. */
  min: number | null
  max: number | null
}

export type GiftProductErrors = Partial<Record<'name' | 'amounts' | 'min', string>>

export function checkGiftProduct({ name, amounts, allowCustom, min, max }: GiftProductForm): GiftProductErrors {
  const errors: GiftProductErrors = {}
  const cents = typedAmounts(amounts)
  if (!cents.every(isSellable)) {
    errors.amounts = 'Amounts must be between $1 and $10,000, separated by commas.'
  } else if (!cents.length && !allowCustom) {
    errors.amounts = 'Add at least one amount, or let customers type one.'
  }
  if (allowCustom && !(min && max && min > 0 && min <= max && max <= MOST)) {
    errors.min = 'Check the minimum and maximum.'
  }
  if (!name.trim()) errors.name = 'Give it a name.'
  return errors
}

/** Between $1 and $10,000. */
export const isSellable = (cents: number | null) => cents !== null && cents >= LEAST && cents <= MOST

export interface GiftProductPrices {
  fixed_amounts: readonly number[]
  allow_custom: boolean
  min_amount: number | null
  max_amount: number | null
}

/** "$50, $100 · any amount $25–$500" */
export function productPrices({ fixed_amounts, allow_custom, min_amount, max_amount }: GiftProductPrices): string {
  return [fixed_amounts.map(short).join(', '), allow_custom && `any amount ${short(min_amount)}–${short(max_amount)}`]
    .filter(Boolean)
    .join(' · ')
}

const short = (amount: number | null) => `$${formatNumber(amount, toCents(amount) % 100 ? 2 : 0)}`
