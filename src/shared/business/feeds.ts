import type { RealtimeChannel } from '@supabase/supabase-js'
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

interface Feed {
  name: string
  tables: { [T in Listened]?: Uses<T> }
  catchUp: () => void
  channel?: RealtimeChannel
  /** The channel stands. It hears of changes only some time later. */
  isJoined?: boolean
  hears?: boolean
}

/** A feed that hears nothing for so long begins anew: the client library has lost some for good, without a word. */
const WAIT_MS = 5000
/** Some networks never let a feed through, and some servers take their time. */
const LONGEST_WAIT_MS = 300_000

const feeds: Feed[] = []
/** While the page loads, everything takes longer. */
let wait = 4 * WAIT_MS
let timer: ReturnType<typeof setTimeout> | undefined

/**
 * Hands over the rows of tables that are added or changed, for as long as the page lives. What happened while nobody
 * listened is for `catchUp` to read: before the feed stood, and while the connection or the session was gone.
 */
function listen(name: string, tables: Feed['tables'], catchUp: () => void): void {
  const feed: Feed = { name, tables, catchUp }
  feeds.push(feed)
  open(feed)
  lookLater()
  onReturn(catchUp)
}

function open(feed: Feed): void {
  const { name, tables, catchUp } = feed
  const channel = db.channel(name)
  Object.assign(feed, { channel, isJoined: false, hears: false })
  const filter = `business_id=eq.${BUSINESS_ID}`
  for (const [table, uses] of Object.entries(tables)) {
    for (const [event, use] of Object.entries(uses)) {
      channel.on('postgres_changes', { event: event as 'INSERT', schema: 'public', table, filter }, (change) => {
        if (rtMine(change)) use(change.new as never)
      })
    }
  }
  // The channel is there seconds before the database's changes are, and stays when those are interrupted.
  channel.on('system', {}, ({ extension, status, message }: { extension: string; status: string; message: string }) => {
    if (extension !== 'postgres_changes') return
    feed.hears = status === 'ok'
    if (feed.hears) return catchUp()
    console.error(`[Supabase] The feed ${name} hears no changes:`, message)
    lookLater()
  })
  channel.subscribe((status, error) => {
    // One that was given up has nothing more to say.
    if (feed.channel !== channel) return
    if (error) console.error(`[Supabase] The feed ${name} is interrupted:`, error)
    const wasJoined = feed.isJoined
    feed.isJoined = status === 'SUBSCRIBED'
    if (feed.isJoined) return
    feed.hears = false
    if (wasJoined) lookSoon()
    else lookLater()
  })
}

function lookLater(): void {
  timer ??= setTimeout(look, wait)
}

/** After a new break, and when somebody comes back: what failed before has no meaning then. */
function lookSoon(): void {
  clearTimeout(timer)
  wait = WAIT_MS
  timer = setTimeout(look, wait)
}

onReturn(lookSoon)

/** Begins anew what should hear by now. */
async function look(): Promise<void> {
  timer = undefined
  const deaf = feeds.filter(({ hears }) => !hears)
  wait = deaf.length ? Math.min(2 * wait, LONGEST_WAIT_MS) : WAIT_MS
  if (!deaf.length) return
  lookLater()
  // Nobody looks at it, and coming back to it begins anew.
  if (document.hidden) return
  for (const { catchUp } of deaf) catchUp()
  if (!db.realtime.isConnected()) {
    await db.realtime.disconnect()
    return db.realtime.connect()
  }
  for (const feed of deaf) {
    const { channel } = feed
    delete feed.channel
    if (channel) void db.removeChannel(channel)
    open(feed)
  }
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
