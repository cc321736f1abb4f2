import type { GiftCardOrder } from '../../../shared/rules/lists/analytics.ts'

let orders: (() => readonly GiftCardOrder[] | null) | null = null

/**
 * The gift card area says here which online orders it has loaded, null for people who may not know them; `changed()` tells
 * when there are more.
 */
export function provideGiftCardOrders(loaded: () => readonly GiftCardOrder[] | null): void {
  orders = loaded
}

/** Null as long as nobody knows what was sold. */
export const giftCardOrders = () => orders?.() ?? null
