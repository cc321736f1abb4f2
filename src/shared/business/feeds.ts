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

type Listened = keyof Database['public']['Tables']
type Uses<T extends Listened> = Partial<Record<'INSERT' | 'UPDATE', (row: Row<T>) => void>>

/**
 * Hands over the rows of a table that are added or changed, for as long as the page lives. `stands` is called each time
 * the feed begins to listen, for what happened before.
 */
export function onRows<T extends Listened>(channel: string, table: T, uses: Uses<T>, stands: () => void): void {
  const feed = db.channel(channel)
  for (const [event, use] of Object.entries(uses)) {
    const filter = `business_id=eq.${BUSINESS_ID}`
    feed.on('postgres_changes', { event: event as 'INSERT', schema: 'public', table, filter }, (change) => {
      if (rtMine(change)) use(change.new as Row<T>)
    })
  }
  feed.subscribe((status, error) => {
    if (status === 'SUBSCRIBED') stands()
    else if (error) console.error(`[Supabase] The feed of ${table} is interrupted:`, error)
  })
}

/**
 * Hands over every row that is added to a table. What was added while nobody listened is for `catchUp` to read: before
 * the feed stood, while the connection or the session was gone, and while the person had another business open.
 */
export function onNewRows<T extends Listened>(
  channel: string,
  table: T,
  use: (row: Row<T>) => void,
  catchUp: () => void,
): void {
  onRows(channel, table, { INSERT: use }, catchUp)
  onReturn(() => void whenServerKnows().then(catchUp))
}

type Event = 'INSERT' | 'UPDATE'

/**
 * Tells whenever rows of these tables were added or changed, for as long as the page lives, and whenever that may have
 * happened unheard. What happened is for `stirred` to read.
 */
export function onStir(
  channel: string,
  tables: Partial<Record<keyof Database['public']['Tables'], readonly Event[]>>,
  stirred: () => void,
): void {
  const feed = db.channel(channel)
  for (const [table, events] of Object.entries(tables)) {
    for (const event of events) {
      const change = { event: event as 'INSERT', schema: 'public', table, filter: `business_id=eq.${BUSINESS_ID}` }
      feed.on('postgres_changes', change, (change) => {
        if (rtMine(change)) stirred()
      })
    }
  }
  feed.subscribe((status) => {
    if (status === 'SUBSCRIBED') stirred()
  })
  onReturn(() => void whenServerKnows().then(stirred))
}
