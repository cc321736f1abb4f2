import { db } from '../business/backend.ts'
import type { Row } from '../platform/database.ts'
import { status } from '../rules/money/gift.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { formatMoney } from '../rules/values/locale.ts'

const FIELDS = 'id,name,code,initial_amount,balance,expires_at,voided_at'

export type UsableCard = Pick<
  Row<'gift_cards'>,
  'id' | 'name' | 'code' | 'initial_amount' | 'balance' | 'expires_at' | 'voided_at'
>

/** The gift cards that a customer can pay with today, the newest first. A code can be typed also when they can't be read. */
export async function usableCards(customerId: string | null): Promise<UsableCard[]> {
  if (!customerId) return []
  const { data, error } = await db
    .from('gift_cards')
    .select(FIELDS)
    .eq('customer_id', customerId)
    .is('voided_at', null)
    .gt('balance', 0)
    .order('created_at', { ascending: false })
  if (error) console.warn('[gift cards] not read:', error.message)
  const today = TovrenaTZ.today()
  return (data ?? []).filter((card) => ['Unused', 'Partially used'].includes(status(card, today)))
}

/** "Birthday card · K7PM · $80.00" */
export const cardLabel = ({ name, code, balance }: UsableCard) =>
  [name, code.slice(-4), formatMoney(balance)].join(' · ')
