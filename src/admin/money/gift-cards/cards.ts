import { db } from '../../../shared/business/backend.ts'
import { customerName } from '../../../shared/business/customers.ts'
import { OwnRows } from '../../../shared/business/own-rows.ts'
import { changed } from '../../../shared/business/store.ts'
import { askGiftCards } from '../../../shared/money/money-calls.ts'
import type { Row } from '../../../shared/platform/database.ts'
import { isUnanswered, readAll } from '../../../shared/platform/rows.ts'
import { within } from '../../../shared/platform/within.ts'
import { status } from '../../../shared/rules/money/gift.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'

/** The business's gift cards, newest first. */

export type CardCustomer = Pick<Row<'customers'>, 'id' | 'full_name' | 'business_name' | 'email' | 'phone'>

export type GiftCard = Row<'gift_cards'> & {
  customers: CardCustomer | null
  customerName: string
  /** How often money moved on it. */
  uses: number
}

type StoredCard = Row<'gift_cards'> & { customers: CardCustomer | null; gift_card_redemptions: { count: number }[] }

const COLUMNS = '*,customers(id,full_name,business_name,email,phone),gift_card_redemptions(count)'

export const cards = new OwnRows<GiftCard>({
  // All of them: whoever calls with an old code wants to know what is left on it.
  read: async () => (await readAll<StoredCard>(page)).map(cardFromRow),
  pageRows: Number.POSITIVE_INFINITY,
  redraw: changed,
})

const page = (from: number, to: number) =>
  db.from('gift_cards').select(COLUMNS).order('created_at', { ascending: false }).order('id').range(from, to)

const cardFromRow = ({ gift_card_redemptions: moves, ...card }: StoredCard): GiftCard => ({
  ...card,
  customerName: card.customers ? customerName(card.customers) : (card.recipient_name ?? ''),
  uses: moves[0]?.count ?? 0,
})

export const findCard = (id: string) => cards.rows.find((card) => card.id === id)

export const statusOf = (card: GiftCard) => status(card, TovrenaTZ.businessDay())

const READ_MS = 10_000

/** Everything but a card's plain fields is changed by the server, which also writes the ledger. */
export async function askForCard(card: GiftCard, action: string, fields: object) {
  try {
    const answer = await askGiftCards({ action, giftCardId: card.id, ...fields })
    void cards.readAgain()
    return answer
  } catch (error) {
    // Somebody else may have changed the card, and whoever tries again has to see that.
    if (!isUnanswered(error)) await within(READ_MS, cards.readAgain)
    throw error
  }
}
