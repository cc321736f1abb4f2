import type { Database, Row } from '../platform/database.ts'
import { onReturn } from '../platform/page-person.ts'
import { BUSINESS_ID, db } from './backend.ts'

interface Change {
  new?: object | null
  old?: object | null
}

/** Whether a change that arrived live belongs to the business on screen: the server tells of every business of the person. */
export function rtMine(change: Change): boolean {
  const row = [change.new, change.old].find((row) => row && Object.keys(row).length > 0)
  const business = (row as { business_id?: unknown } | undefined)?.business_id
  return !business || String(business).toLowerCase() === BUSINESS_ID.toLowerCase()
}

type Listened = keyof Database['public']['Tables']
type Event = 'INSERT' | 'UPDATE'
type Uses<T extends Listened> = Partial<Record<Event, (row: Row<T>) => void>>

/**
 * Hands over the rows of tables that are added or changed, for as long as the page lives. What happened while nobody
 * listened is for `catchUp` to read: before the feed stood, and while the connection or the session was gone.
 */
function listen(channel: string, tables: { [T in Listened]?: Uses<T> }, catchUp: () => void): void {
  const feed = db.channel(channel)
  const filter = `business_id=eq.${BUSINESS_ID}`
  for (const [table, uses] of Object.entries(tables)) {
    for (const [event, use] of Object.entries(uses)) {
      feed.on('postgres_changes', { event: event as 'INSERT', schema: 'public', table, filter }, (change) => {
        if (rtMine(change)) use(change.new as never)
      })
    }
  }
  // The channel is there seconds before the database's changes are, and stays when those are interrupted.
  feed.on('system', {}, ({ extension, status, message }: { extension: string; status: string; message: string }) => {
    if (extension !== 'postgres_changes') return
    if (status === 'ok') catchUp()
    else console.error(`[Supabase] The feed ${channel} hears no changes:`, message)
  })
  feed.subscribe((_, error) => {
    if (error) console.error(`[Supabase] The feed ${channel} is interrupted:`, error)
  })
  onReturn(catchUp)
}

export function onRows<T extends Listened>(channel: string, table: T, uses: Uses<T>, catchUp: () => void): void {
  listen(channel, { [table]: uses }, catchUp)
}

export function onNewRows<T extends Listened>(
  channel: string,
  table: T,
  use: (row: Row<T>) => void,
  catchUp: () => void = () => undefined,
): void {
  onRows(channel, table, { INSERT: use }, catchUp)
}

/** For screens that read anew whatever happened in the tables. `stirred` is also called when it may have happened unheard. */
export function onStir(channel: string, tables: readonly Listened[], stirred: () => void): void {
  const uses = { INSERT: stirred, UPDATE: stirred }
  listen(channel, Object.fromEntries(tables.map((table) => [table, uses])), stirred)
}
