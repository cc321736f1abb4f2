/*
 * Holds WebSocket connections to pages and passes on row changes that the database announces.
 * upgrade checks the key and creates a connection, receive then joins, leaves and renews channels
 * on it, and watch queues each notification for deliver. deliver walks the same connections and
 * channels, and reads the changed row once more with the rights of each session before sending it.
 * Nothing is delivered for a database until watch has been called with it.
 */
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import type { PGlite } from '@electric-sql/pglite'
import { type WebSocket, WebSocketServer } from 'ws'
import { as, SESSION_ENDED } from '../identity.ts'
import { isObject } from './http.ts'
import { catalogOf, quote, tableNamed } from './rest/catalog.ts'
import { isDatabaseError } from './rest/failures.ts'
import type { Switches } from './switches.ts'
import { type Session, sessionOf, type Tokens } from './tokens.ts'

/** What a page asked to hear about. */
interface Listener {
  /**
   * Its place in the list the page sent, counted from 1. Each change carries the ids it matched,
   * by which the client finds its callbacks.
   */
  id: number
  event: string
  schema: string
  table: string
  filter?: string
}

interface Channel {
  joinRef: unknown
  /**
   * Empty from the join until the channel is confirmed, so deliver passes it over during that
   * time.
   */
  listeners: Listener[]
  /**
   * Replaced when the page sends a new token; changes are read with these rights and no longer
   * sent once its time is up.
   */
  who: Session
}

/**
 * The content of a notification. It has only the key, not the row, because what may be seen of the
 * row differs from reader to reader.
 */
interface Change {
  table: string
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  /** The columns of its primary key. */
  key: Row
}

type Row = Record<string, unknown>
type Message = { join_ref: unknown; ref: unknown; topic: string; event: string; payload: Record<string, unknown> }

class Connection {
  readonly channels = new Map<string, Channel>()

  constructor(
    private readonly socket: WebSocket,
    /** The older form of a message is an object, the newer one a list. */
    private readonly asObject: boolean,
  ) {}

  /**
   * Text that is not JSON, or lacks a topic or event in string form, gives undefined and is
   * ignored by the caller. A payload that is no object becomes an empty one, so later code can
   * read its fields without checking.
   */
  read(text: string): Message | undefined {
    try {
      const value: unknown = JSON.parse(text)
      const [join_ref, ref, topic, event, payload] = Array.isArray(value)
        ? value
        : isObject(value)
          ? [value.join_ref, value.ref, value.topic, value.event, value.payload]
          : []
      if (typeof topic !== 'string' || typeof event !== 'string') return undefined
      return { join_ref, ref, topic, event, payload: isObject(payload) ? payload : {} }
    } catch {
      return undefined
    }
  }

  send(join_ref: unknown, ref: unknown, topic: string, event: string, payload: object): void {
    const message = this.asObject ? { join_ref, ref, topic, event, payload } : [join_ref, ref, topic, event, payload]
    // A socket can close while deliver is still reading rows for it; the message is then dropped.
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(JSON.stringify(message))
  }

  reply({ join_ref, ref, topic }: Message, response: object, status = 'ok'): void {
    this.send(join_ref, ref, topic, 'phx_reply', { status, response })
  }

  /** From now on the channel hears the database's changes. Pages read what happened before. */
  tellOfListening(topic: string, { joinRef }: Channel): void {
    const stands = { extension: 'postgres_changes', status: 'ok', message: 'Subscribed to PostgreSQL' }
    this.send(joinRef, null, topic, 'system', { ...stands, channel: topic.replace(/^realtime:/, '') })
  }

  close(): void {
    this.socket.terminate()
  }
}

function listenersOf(payload: Record<string, unknown>): Listener[] {
  const config = isObject(payload.config) ? payload.config : {}
  const asked = Array.isArray(config.postgres_changes) ? config.postgres_changes.filter(isObject) : []
  // The id is set after the spread, so it wins over an id that the page may have sent along.
  return asked.map((listener, index) => ({ ...(listener as unknown as Listener), id: index + 1 }))
}

/**
 * deliver asks twice: first without a row, where the filter counts as passed, to see whether
 * reading is worthwhile, then with the row to decide for good.
 */
function hears(listener: Listener, change: Change, row: Row | undefined): boolean {
  if (listener.table !== change.table || (listener.event !== '*' && listener.event !== change.type)) return false
  // Of a deleted row only the key is left, so that no filter can hold it back.
  if (!listener.filter || !row) return true
  // Equality is the only filter understood: business_id=eq.demo gives the column business_id and
  // the value demo. With any other form the column stays undefined and the listener hears no
  // inserts or updates. Values are compared as text, so the number 5 matches eq.5.
  const [, column, value] = /^(\w+)=eq\.(.*)$/s.exec(listener.filter) ?? []
  return column !== undefined && Object.hasOwn(row, column) && String(row[column]) === value
}

/** The hosted service confirms a channel at once, and hears the database's changes only some time later. */
const HEARS_AFTER_MS = 1000

/** `/realtime/v1/websocket`: tells pages about rows that were added, changed or deleted. */
export class Realtime {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 })
  private readonly connections = new Set<Connection>()
  /** Changes go out one after the other, in the order in which they were committed. */
  private delivery: Promise<void> = Promise.resolve()

  constructor(
    private readonly tokens: Tokens,
    private readonly switches: Switches,
  ) {}

  async watch(db: PGlite): Promise<void> {
    await db.listen('row_changes', (payload) => {
      // The catch belongs to the chain: a delivery that failed would otherwise leave it rejected,
      // and every later change would be skipped. Parsing happens inside the chain for the same
      // reason.
      this.delivery = this.delivery
        .then(() => this.deliver(db, JSON.parse(payload)))
        .catch((error) => {
          // A reset closes the database under changes that are still on their way.
          if (!db.closed) console.error(error)
        })
    })
  }

  upgrade(req: IncomingMessage, socket: Duplex, head: Buffer, url: URL): void {
    try {
      // The key is checked before the handshake, while a plain HTTP refusal can still be written
      // to the raw socket.
      sessionOf(this.tokens, url.searchParams.get('apikey') ?? '')
    } catch {
      socket.end('HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n')
      return
    }
    if (this.switches.take('realtime') === 'drop') {
      socket.destroy()
      return
    }
    this.server.handleUpgrade(req, socket, head, (ws) => {
      const connection = new Connection(ws, url.searchParams.get('vsn') === '1.0.0')
      this.connections.add(connection)
      ws.on('close', () => this.connections.delete(connection))
      // Terminating leads to the close event, which takes the connection out of the set. Without
      // an error listener Node would throw the error.
      ws.on('error', () => ws.terminate())
      ws.on('message', (data, binary) => {
        const message = binary ? undefined : connection.read(data.toString())
        if (message) this.receive(connection, message)
      })
    })
  }

  private receive(connection: Connection, message: Message): void {
    const { topic, event, payload, join_ref } = message
    if (event === 'heartbeat') connection.reply(message, {})
    else if (event === 'phx_join') {
      // A join without a token counts as anonymous, while a token that does not hold is refused
      // and leaves no channel behind.
      const who = this.sessionFrom(payload)
      if (!who) {
        connection.reply(message, { reason: 'The access token is not valid.' }, 'error')
        return
      }
      const listeners = listenersOf(payload)
      const channel: Channel = { joinRef: join_ref, listeners: [], who }
      connection.channels.set(topic, channel)
      // The listeners go back with their new ids, so the client can match them to what it asked
      // for.
      connection.reply(message, { postgres_changes: listeners })
      setTimeout(() => {
        // Compares the object, not just the topic: when the page left or joined again within the
        // second, the old timer must not revive the old channel. The timer is unref'd, so it does
        // not keep the process running.
        if (connection.channels.get(topic) !== channel) return
        channel.listeners = listeners
        connection.tellOfListening(topic, channel)
      }, HEARS_AFTER_MS).unref()
    } else if (event === 'phx_leave') {
      connection.channels.delete(topic)
      connection.reply(message, {})
    } else if (event === 'access_token') {
      const channel = connection.channels.get(topic)
      const who = this.sessionFrom(payload)
      if (!channel || !who) return
      // Must be worked out before the session is replaced. If the old token ended at 10:00 and the
      // new one comes at 10:05, changes of those five minutes were skipped, and the page is told
      // so by a second confirmation. A renewal in time stays silent.
      const missedChanges = channel.who.until <= Date.now()
      channel.who = who
      if (missedChanges) connection.tellOfListening(topic, channel)
    }
  }

  private sessionFrom({ access_token }: Record<string, unknown>): Session | undefined {
    if (typeof access_token !== 'string') return { role: 'anon', until: Number.POSITIVE_INFINITY }
    try {
      return sessionOf(this.tokens, access_token)
    } catch {
      return undefined
    }
  }

  private async deliver(db: PGlite, change: Change): Promise<void> {
    // One entry per session, so several channels of one session cost a single read. A row that may
    // not be seen is kept as undefined, which is why has decides and not get.
    const rows = new Map<string | undefined, Row | undefined>()
    for (const connection of this.connections)
      for (const [topic, { joinRef, listeners, who }] of connection.channels) {
        if (who.until <= Date.now() || !listeners.some((listener) => hears(listener, change, undefined))) continue
        if (change.type !== 'DELETE' && !rows.has(who.sessionId))
          rows.set(who.sessionId, await readRow(db, who, change))
        const row = rows.get(who.sessionId)
        // The reader may not see the row, or it is gone again by now. A deleted row cannot be read
        // at all, so deletions pass.
        if (change.type !== 'DELETE' && !row) continue
        const ids = listeners.filter((listener) => hears(listener, change, row)).map((listener) => listener.id)
        if (!ids.length) continue
        // For an update of the row with id 7, record is the whole row as read now and old_record
        // is { id: 7 }. An insert has an empty old_record, a deletion an empty record.
        const data = {
          schema: 'public',
          table: change.table,
          type: change.type,
          commit_timestamp: new Date().toISOString(),
          columns: [],
          record: row ?? {},
          old_record: change.type === 'INSERT' ? {} : change.key,
          errors: null,
        }
        connection.send(joinRef, null, topic, 'postgres_changes', { ids, data })
      }
  }

  /**
   * Ends the connections but leaves the server open, so pages can connect again; close ends both.
   */
  dropAll(): void {
    for (const connection of this.connections) connection.close()
  }

  close(): void {
    this.dropAll()
    this.server.close()
  }
}

/** The row as this person may see it, if they may. */
async function readRow(db: PGlite, who: Session, { table, key }: Change): Promise<Row | undefined> {
  // A table name cannot be a query parameter, so it is looked up in the catalog and quoted before
  // it enters the statement.
  const name = quote(tableNamed(await catalogOf(db), table).name)
  // A key of two columns gives "a" = $1 and "b" = $2; Object.values below lists the values in the
  // same order.
  const isIt = Object.keys(key).map((column, index) => `${quote(column)} = $${index + 1}`)
  try {
    const { rows } = await as(db, { ...who, isLive: true }, (tx) =>
      tx.query<{ row: Row }>(
        `select row_to_json(t) as row from public.${name} as t where ${isIt.join(' and ')}`,
        Object.values(key),
      ),
    )
    return rows[0]?.row
  } catch (error) {
    // A session that ended meanwhile counts as one that may not see the row, so the others still
    // get the change. Any other error ends this delivery and is logged in watch.
    if (isDatabaseError(error) && error.code === SESSION_ENDED) return undefined
    throw error
  }
}
