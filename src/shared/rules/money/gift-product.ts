import { toCents } from '../values/cents.ts'
import { formatNumber, get } from '../values/locale.ts'
import { typedCents } from '../values/typed-amount.ts'

/** Gift cards that online booking sells: what may be set up, and under which category they stand. */

const LEAST = 100
const MOST = 1_000_000

/**
 * "$50, 100 200" as cents; NaN for what is no amount. The sign between two amounts may also stand between thousands: "1,500"
 * is one amount as long as such a card can be sold, and "50,100,200" are three.
 */
export function typedAmounts(text: string): number[] {
  const { thousands, decimal } = get()
  const whole = thousands ? text.replace(groupedBy(thousands), joinedThousands) : text
  // Where a comma begins the cents, only one with a blank behind it ends an amount.
  const pieces = whole.split(decimal === ',' ? /[\s;]+|,(?!\d)/ : /[\s,;]+/)
  return pieces.filter(Boolean).map((piece) => typedCents(piece) ?? Number.NaN)
}

/** Where blanks group, an amount with one before it is the next of several. */
const groupedBy = (sign: string) =>
  new RegExp(`(?<![\\d.,]${sign === ' ' ? '|\\d\\s' : ''})(\\d{1,2})[${sign}](\\d{3})(?!\\d|[${sign}]\\d)`, 'g')

const joinedThousands = (text: string, thousands: string, rest: string) =>
  isSellable(Number(thousands + rest) * 100) ? thousands + rest : text

export interface GiftProductForm {
  name: string
  /** As typed. */
  amounts: string
  allowCustom: boolean
  /** Cents; null or NaN while there is no amount. */
  min: number | null
  max: number | null
}

export type GiftProductErrors = Partial<Record<'name' | 'amounts' | 'min' | 'max', string>>

export function checkGiftProduct({ name, amounts, allowCustom, min, max }: GiftProductForm): GiftProductErrors {
  const errors: GiftProductErrors = {}
  const cents = typedAmounts(amounts)
  if (!cents.every(isSellable)) {
    errors.amounts = 'Amounts must be between $1 and $10,000, separated by commas.'
  } else if (!cents.length && !allowCustom) {
    errors.amounts = 'Add at least one amount, or let customers type one.'
  }
  if (allowCustom) {
    const isLimit = (limit: number | null) => limit !== null && limit > 0 && limit <= MOST
    if (!isLimit(max)) errors.max = 'Check the minimum and maximum.'
    if (!isLimit(min) || Number(min) > (max || MOST)) errors.min = 'Check the minimum and maximum.'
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

/** The amounts as the form reads them: "$250, $1,500". Empty while one can't be sold. */
export function amountsRead(typed: string): string {
  const cents = typedAmounts(typed)
  return cents.every(isSellable) ? cents.map((each) => short(each / 100)).join(', ') : ''
}

/** "$50, $100 · any amount $25–$500" */
export function productPrices({ fixed_amounts, allow_custom, min_amount, max_amount }: GiftProductPrices): string {
  return [fixed_amounts.map(short).join(', '), allow_custom && `any amount ${short(min_amount)}–${short(max_amount)}`]
    .filter(Boolean)
    .join(' · ')
}

const short = (amount: number | null) => `$${formatNumber(amount, toCents(amount) % 100 ? 2 : 0)}`
