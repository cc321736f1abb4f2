import { askAgain } from '../platform/ask-again.ts'
import type { Row } from '../platform/database.ts'
import { oneAtATime } from '../platform/one-at-a-time.ts'
import { messageOf } from '../platform/rows.ts'
import { within } from '../platform/within.ts'
import { db } from './backend.ts'
import { onRows } from './feeds.ts'
import { KINDS, type Kind } from './followed-kinds.ts'

/**
 * What others make, change and delete. The server says which records, and the page reads those anew: many that change at
 * once are one question.
 */

type Change = Row<'changed_records'>
type Ids = ReadonlySet<string>

/** Reads these records anew. `made` are those that did not exist before. */
type Read = (ids: string[], made: Ids) => Promise<unknown>

/** What somebody reads past the store, and how it is read again. */
export interface Follows {
  kinds: readonly Kind[]
  readAgain(ids: Ids): unknown
}

const PAUSE_MS = 300
/** With a weak signal an answer may take minutes. What changes meanwhile doesn't wait for it. */
const LIMIT_MS = 20_000
/** A change counts from the moment in which its transaction began, and nobody sees it until that has ended. */
const LONGEST_WRITE_S = 15

const followers: ((changed: ReadonlyMap<Kind, Ids>) => void)[] = []

/** For what a screen reads past the store: called after others changed such records, and once more if they did meanwhile. */
export function follow({ kinds, readAgain }: Follows): void {
  const waiting = new Set<string>()
  const read = oneAtATime(async () => {
    const ids = new Set(waiting)
    waiting.clear()
    try {
      await readAgain(ids)
    } catch (error) {
      console.warn(`[follow] ${kinds.join()} not read anew:`, messageOf(error))
    }
  })
  followers.push((changed) => {
    const ids = kinds.flatMap((kind) => [...(changed.get(kind) ?? [])])
    for (const id of ids) waiting.add(id)
    if (ids.length) void read()
  })
}

/** Each app says how it reads what its store holds. Answers what reads all that changed since, for people who ask for it. */
export function followRecords(read: Readonly<Partial<Record<Kind, Read>>>): () => Promise<void> {
  const waiting = new Map<Kind, Set<string>>(KINDS.map((kind) => [kind, new Set()]))
  const made = new Set<string>()
  /** The latest change of each record that was heard of: most of what a catch-up brings arrived live. */
  const heard = new Map<string, string>()
  /** Whatever the page knows was asked for later than this moment of the server's clock. */
  let caughtUp: string | undefined

  const readKind = async (kind: Kind, ids: Ids) => {
    try {
      await read[kind]?.([...ids], made)
      for (const id of ids) made.delete(id)
    } catch (error) {
      console.warn(`[follow] ${kind} not read anew:`, messageOf(error))
      for (const id of ids) waiting.get(kind)!.add(id)
      askAgain(error, readWaiting)
    }
  }
  const readWaiting = oneAtATime(async () => {
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    const changed = new Map<Kind, Ids>()
    for (const [kind, ids] of waiting) {
      if (ids.size) changed.set(kind, new Set(ids))
      ids.clear()
    }
    for (const tell of followers) tell(changed)
    await within(LIMIT_MS, () => Promise.all([...changed].map(([kind, ids]) => readKind(kind, ids))))
  })
  const hear = ({ kind, id, changed_at }: Change) => {
    // A customer may have the id of the request that they came with.
    const record = `${kind} ${id}`
    if (heard.get(record) === changed_at) return
    heard.set(record, changed_at)
    // A newer server may tell of more than this page knows.
    waiting.get(kind as Kind)?.add(id)
    void readWaiting()
  }

  const catchUp = oneAtATime(async () => {
    const since = caughtUp ? { p_since: caughtUp } : {}
    const p_seconds = LONGEST_WRITE_S + (caughtUp ? 0 : secondsOpen())
    // Given up for good: browsers keep only a few requests open, and those that pile up would block the page.
    const limit = AbortSignal.timeout(LIMIT_MS)
    const { data, error } = await db.rpc('changed_since', { ...since, p_seconds }).abortSignal(limit)
    if (error) {
      console.warn('[follow] not known what changed meanwhile:', error.message)
      askAgain(error, catchUp)
      return
    }
    const { at, records } = data as { at: string; records: Change[] }
    caughtUp = at
    for (const change of records) hear(change)
  })

  const hearNew = (change: Change) => {
    made.add(change.id)
    hear(change)
  }
  onRows('tovrena-records', 'changed_records', { INSERT: hearNew, UPDATE: hear }, () => void catchUp())
  return async () => {
    await catchUp()
    await readWaiting()
  }
}

/** The device's clock may be set meanwhile, and the page's own stands still on some devices while they sleep. */
const secondsOpen = () => Math.ceil(Math.max(performance.now(), Date.now() - performance.timeOrigin) / 1000)
