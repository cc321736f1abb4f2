import type { Day } from '../time/days.ts'
import { num } from '../values/cents.ts'
import { CODE_ALPHABET } from '../values/text.ts'
import { usd } from '../values/usd.ts'

export { CODE_ALPHABET as ALPHABET } from '../values/text.ts'

/**
 * Gift cards: their codes, what a card is worth on a day, and what may be bought.
 * One sold online never expires: backend/server/customers/gift-order.ts gives it no last day.
 * An expired card can be given a later day: src/admin/money/gift-cards/form-state.ts.
 * Which amounts can be put on sale: src/shared/rules/money/gift-product.ts.
 * Expiry is decided in the database, too: `app.redeem_gift_card` in backend/schema/procedures/gift-cards.sql.
 */

export const THEMES = [
  { key: 'birthday', label: 'Birthday' },
  { key: 'christmas', label: 'Christmas' },
  { key: 'congratulations', label: 'Congratulations' },
  { key: 'halloween', label: 'Halloween' },
  { key: 'holidays', label: 'Happy Holidays' },
  { key: 'newyear', label: 'New Year' },
  { key: 'none', label: 'None' },
  { key: 'thankyou', label: 'Thank You' },
  { key: 'thanksgiving', label: 'Thanksgiving' },
  { key: 'valentines', label: 'Valentines' },
] as const

export const STATUSES = ['Unused', 'Partially used', 'Used', 'Expired', 'Void'] as const
export type GiftCardStatus = (typeof STATUSES)[number]

const CODE = new RegExp(`^[${CODE_ALPHABET}]{12}$`)

/** The stored form of a typed code, or the empty text when it cannot be one. */
export function normalizeCode(text: unknown): string {
  const code = String(text ?? '')
    .toUpperCase()
    .replace(/[\s-]+/g, '')
  return CODE.test(code) ? code : ''
}

/** "XXXX-XXXX-XXXX", as printed. */
export function formatCode(code: string | null | undefined): string {
  return (code ?? '').replace(/.{4}(?=.)/g, '$&-')
}

export interface GiftCardState {
  voided_at?: string | null
  balance?: number | string | null
  initial_amount?: number | string | null
  expires_at?: string | null
}

const isExpired = ({ expires_at }: GiftCardState, today: Day) => Boolean(expires_at && expires_at.slice(0, 10) < today)

/**
 * Why nobody could spend what goes back to this card, so that it becomes store credit.
 * Decided in the database, too: `app.return_gift_money` in backend/schema/procedures/gift-cards.sql.
 */
export function whyClosed(card: GiftCardState | null | undefined, today: Day): 'void' | 'expired' | '' {
  if (!card) return ''
  return card.voided_at ? 'void' : isExpired(card, today) ? 'expired' : ''
}

export function status(card: GiftCardState, today: Day): GiftCardStatus {
  if (card.voided_at) return 'Void'
  const balance = num(card.balance)
  if (balance <= 0) return 'Used'
  if (isExpired(card, today)) return 'Expired'
  return balance >= num(card.initial_amount) ? 'Unused' : 'Partially used'
}

export interface GiftCardProduct {
  fixed_amounts?: readonly (number | string)[] | null
  allow_custom?: boolean | null
  min_amount?: number | string | null
  max_amount?: number | string | null
}

export type AmountCheck = { ok: true } | { ok: false; error: string }

/** Whether a gift card of this amount may be bought. */
export function validateAmount(product: GiftCardProduct, amount: unknown): AmountCheck {
  const refuse = (error: string): AmountCheck => ({ ok: false, error })
  const dollars = num(amount)
  if (dollars <= 0) return refuse('Enter an amount')
  if (Math.abs(dollars * 100 - Math.round(dollars * 100)) > 0.000001) return refuse('Use dollars and cents only')
  if (product.fixed_amounts?.some((fixed) => Math.abs(num(fixed) - dollars) < 0.005)) return { ok: true }
  if (!product.allow_custom) return refuse('Choose one of the amounts')
  const { min_amount: min, max_amount: max } = product
  if (min != null && dollars < num(min)) return refuse(`Minimum is ${usd(min)}`)
  if (max != null && dollars > num(max)) return refuse(`Maximum is ${usd(max)}`)
  return { ok: true }
}

/** The card processor's smallest charge. */
const MIN_CHARGE_CENTS = 100

/** The gift card pays first, but leaves a card charge that is either nothing or large enough to be made. */
export function splitDeposit(depositCents: number, balanceCents: number): { giftCents: number; cardCents: number } {
  let giftCents = Math.max(0, Math.min(depositCents, balanceCents))
  const left = depositCents - giftCents
  if (left > 0 && left < MIN_CHARGE_CENTS) giftCents = Math.max(0, depositCents - MIN_CHARGE_CENTS)
  return { giftCents, cardCents: depositCents - giftCents }
}
