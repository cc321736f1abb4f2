import type { PostgrestError } from '@supabase/supabase-js'
import { readIn } from '../platform/rows.ts'
import { type LogLine, telling } from './activity-log.ts'
import { db } from './backend.ts'

const DUPLICATE = '23505'
const CREATED = 201

/** Others on the way, such as a hotel's sign-in, may answer an insert with JSON, too. */
export const isForeign = ({ error, status }: { error: unknown; status: number }) => !error && status !== CREATED

/**
 * For the insert of a row whose id was made here: when only the first answer was lost, the repeated request finds the row
 * stored, which is as good as storing it. Other duplicates are refusals. Answers whether the row is a new one.
 */
export async function insertOnce(insert: PromiseLike<{ error: PostgrestError | null }>): Promise<boolean> {
  const { error } = await insert
  if (error && !(error.code === DUPLICATE && /_pkey"/.test(error.message))) throw error
  return !error
}

type Deletable = 'discounts' | 'gift_cards' | 'gift_card_products' | 'time_entries'

/** A repeated request finds the rows gone, which is as good as deleting them. */
export async function deleteOnce(table: Deletable, which: string | readonly string[], line?: LogLine): Promise<void> {
  const ids = [which].flat()
  const deleted = await readIn(ids, (group) => telling(db.from(table).delete(), line).in('id', group).select('id'))
  if (deleted.length === ids.length) return
  const left = await readIn(ids, (group) => db.from(table).select('id').in('id', group))
  if (left.length) throw new Error('You may not delete this.')
}
