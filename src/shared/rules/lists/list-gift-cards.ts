/*
 * Filters gift cards by state and text and counts them by state. Both ask `status` for the given
 * day, so chips and rows agree only if they get the same `today`.
 */
import { formatCode, type GiftCardState, STATUSES, status } from '../money/gift.ts'
import type { Day } from '../time/days.ts'
import { chip, count, type ListOptions, search, type Text } from './list-shared.ts'

/** The list of gift cards. What a card's state is depends on the day. */

export interface GiftCardListRow extends GiftCardState {
  name?: Text
  code?: Text
  customerName?: Text
  recipient_name?: Text
  purchaser_name?: Text
}

export function filterGiftCards<R extends GiftCardListRow>(
  cards: readonly R[],
  { status: chosen, query }: ListOptions,
  today: Day,
): R[] {
  const wanted = chip(chosen)
  const found = search(query)
  // The code is searched as stored and as `formatCode` writes it, so either form finds the card.
  return cards.filter(
    (card) =>
      (!wanted || status(card, today) === wanted) &&
      found(card.name, card.customerName, card.recipient_name, card.purchaser_name, card.code, formatCode(card.code)),
  )
}

export const countGiftCards = (cards: readonly GiftCardListRow[], today: Day) =>
  count(cards, STATUSES, (card) => status(card, today))
