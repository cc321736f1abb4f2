import type { PostgrestError } from '@supabase/supabase-js'
import { rowsOf } from '../platform/rows.ts'
import { db } from './backend.ts'

const DUPLICATE = '23505'

/**
 * For the insert of a row whose id was made here: when only the first answer was lost, the repeated request finds the row
 * stored, which is as good as storing it. Other duplicates are refusals. Answers whether the row is a new one.
 */
export async function insertOnce(insert: PromiseLike<{ error: PostgrestError | null }>): Promise<boolean> {
  const { error } = await insert
  if (error && !(error.code === DUPLICATE && /_pkey"/.test(error.message))) throw error
  return !error
}

/** A repeated request finds the row gone, which is as good as deleting it. */
export async function deleteOnce(table: 'discounts' | 'gift_cards' | 'gift_card_products', id: string): Promise<void> {
  const deleted = rowsOf(await db.from(table).delete().eq('id', id).select('id'))
  const left = deleted.length ? [] : rowsOf(await db.from(table).select('id').eq('id', id))
  if (left.length) throw new Error('You may not delete this.')
}
