import type { GiftCardOrder } from '../../../shared/rules/lists/analytics.ts'

let orders: (() => readonly GiftCardOrder[]) | null = null

/** The gift card area says here which online orders it has loaded; `changed()` tells when there are more. */
export function provideGiftCardOrders(loaded: () => readonly GiftCardOrder[]): void {
  orders = loaded
}

/** Null as long as nobody knows what was sold. */
export const giftCardOrders = () => orders?.() ?? null
