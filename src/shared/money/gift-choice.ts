import { db } from '../business/backend.ts'
import type { Row } from '../platform/database.ts'
import { status } from '../rules/money/gift.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { formatMoney } from '../rules/values/locale.ts'

export type UsableCard = Pick<
  Row<'gift_cards'>,
  'id' | 'name' | 'initial_amount' | 'balance' | 'expires_at' | 'voided_at'
> & {
  /** Of its code. */
  ending: string
}

/**
 * The gift cards that a job's customer can pay with today, the newest first. A code can be typed also when they can't be
 * read.
 */
export async function usableCards(jobId: string): Promise<UsableCard[]> {
  const { data, error } = await db.rpc('gift_cards_of_job', { p_job: jobId })
  if (error) console.warn('[gift cards] not read:', error.message)
  const today = TovrenaTZ.businessDay()
  return ((data ?? []) as UsableCard[]).filter((card) => ['Unused', 'Partially used'].includes(status(card, today)))
}

/** "Birthday card · K7PM · $80.00" */
export const cardLabel = ({ name, ending, balance }: UsableCard) => [name, ending, formatMoney(balance)].join(' · ')
