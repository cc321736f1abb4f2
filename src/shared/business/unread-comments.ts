import { askAgain } from '../platform/ask-again.ts'
import { oneAtATime } from '../platform/one-at-a-time.ts'
import { db } from './backend.ts'
import { replaceAll } from './collections.ts'
import { changed, UNREAD_COMMENTS } from './store.ts'

const MOST = 200

/**
 * Reads the comments that nobody has read. Never fails. Whatever changes the list asks for it anew, so that no comment
 * stands there twice or comes back after it was read.
 */
export const loadUnreadComments: () => Promise<void> = oneAtATime(async () => {
  const { data, error } = await db
    .from('invoice_comments')
    .select('id,invoice_id,author_name,body,created_at')
    .eq('author', 'customer')
    .is('read_at', null)
    .order('created_at')
    .order('id')
    .limit(MOST)
  if (error) {
    console.warn('[Supabase] invoice_comments not available:', error.message)
    return askAgain(error, loadUnreadComments)
  }
  replaceAll(UNREAD_COMMENTS, data)
  changed()
})
