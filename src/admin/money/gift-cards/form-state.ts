import type { RowChange } from '../../../shared/platform/database.ts'
import { isSellable } from '../../../shared/rules/money/gift-product.ts'
import type { Day } from '../../../shared/rules/time/days.ts'
import { toCents } from '../../../shared/rules/values/cents.ts'
import type { Typed } from '../../../shared/ui/fields/amount-fields.ts'
import type { CardCustomer, GiftCard } from './cards.ts'

/** What the form of a gift card holds, and what it writes. */

export interface GiftCardForm {
  customer: CardCustomer | null
  name: string
  cents: Typed
  theme: string
  /** Empty when it never ends. */
  expires: Day
  /** Bought as a present: whom it went to was the buyer's choice. */
  isOnline: boolean
}

export const formOf = (card?: GiftCard): GiftCardForm => ({
  customer: card?.customers ?? null,
  name: card?.name ?? 'Gift card',
  cents: card ? toCents(card.initial_amount) : null,
  theme: card?.theme ?? 'none',
  expires: card?.expires_at ?? '',
  isOnline: card?.source === 'online',
})

/** What is wrong, by the id of the field that says so. */
export function errorsOf({ customer, name, cents, expires, isOnline }: GiftCardForm, today: Day) {
  return {
    'gc-customer': customer || isOnline ? '' : 'Choose a customer.',
    'gc-name': name.trim() ? '' : 'Give the card a name.',
    'gc-amount': isSellable(cents) ? '' : 'Enter an amount between $1 and $10,000.',
    'gc-expires': expires && expires < today ? 'The expiration date has already passed.' : '',
  }
}

export function columnsOf({ customer, name, theme, expires, isOnline }: GiftCardForm) {
  const columns = { customer_id: customer?.id ?? null, name: name.trim(), theme }
  if (isOnline) return columns
  return {
    ...columns,
    recipient_name: customer && (customer.full_name || customer.business_name),
    recipient_email: customer?.email || null,
    expires_at: expires || null,
  } satisfies RowChange<'gift_cards'>
}
