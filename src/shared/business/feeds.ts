import type { Database, Row } from '../platform/database.ts'
import { whenServerKnows } from '../platform/open-business.ts'
import { onReturn } from '../platform/page-person.ts'
import { BUSINESS_ID, db } from './backend.ts'

interface Change {
  new?: object | null
  old?: object | null
}

/**
 * Whether a change that arrived live belongs to the business on screen. The server picks rows by the business that the
 * person opened last, which may be another one in another window.
 */
export function rtMine(change: Change): boolean {
  const row = [change.new, change.old].find((row) => row && Object.keys(row).length > 0)
  const business = (row as { business_id?: unknown } | undefined)?.business_id
  return !business || String(business).toLowerCase() === BUSINESS_ID.toLowerCase()
}

/**
 * Hands over every row that is added to a table, for as long as the page lives. What was added while nobody listened is
 * for `catchUp` to read: before the feed stood, while the connection or the session was gone, and while the person had
 * another business open.
 */
export function onNewRows<T extends keyof Database['public']['Tables']>(
  channel: string,
  table: T,
  use: (row: Row<T>) => void,
  catchUp: () => void,
): void {
  db.channel(channel)
    .on(
      'postgres_changes',
      { event: 'INSERT', schema: 'public', table, filter: `business_id=eq.${BUSINESS_ID}` },
      (change) => {
        if (rtMine(change)) use(change.new as Row<T>)
      },
    )
    .subscribe((status, error) => {
      if (status === 'SUBSCRIBED') catchUp()
      else if (error) console.error(`[Supabase] The feed of ${table} is interrupted:`, error)
    })
  onReturn(() => void whenServerKnows().then(catchUp))
}
