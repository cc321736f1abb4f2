import type { PostgrestError } from '@supabase/supabase-js'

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
