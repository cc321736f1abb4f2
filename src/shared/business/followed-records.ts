import type { Row } from '../platform/database.ts'
import { oneAtATime } from '../platform/one-at-a-time.ts'
import { messageOf } from '../platform/rows.ts'
import { db } from './backend.ts'
import { onRows } from './feeds.ts'

/**
 * Jobs, events, customers and what else an app names, as others make, change and delete it. The server says which, and the
 * page reads those anew: many that change at once are one question.
 */

type Change = Row<'changed_records'>

/** Reads these records anew. `made` are those that did not exist before. */
type Read = (ids: string[], made: ReadonlySet<string>) => Promise<unknown>

const PAUSE_MS = 300
const TRY_AGAIN_MS = 10_000
/** A change counts from the moment in which its transaction began, and nobody sees it until that has ended. */
const LONGEST_WRITE_S = 15

/** Whatever the page knows was asked for later than this. */
let caughtUp = Date.now()

/** Each app says how it reads what it shows. */
export function followRecords(read: Readonly<Record<string, Read>>): void {
  const waiting = new Map(Object.keys(read).map((kind) => [kind, new Set<string>()]))
  const made = new Set<string>()
  /** The latest change of each record that was heard of: most of what a catch-up brings arrived live. */
  const heard = new Map<string, string>()

  const readKind = async ([kind, changed]: [string, Set<string>]) => {
    const ids = [...changed]
    if (!ids.length) return
    changed.clear()
    try {
      await read[kind]!(ids, made)
      for (const id of ids) made.delete(id)
    } catch (error) {
      console.warn(`[follow] ${kind} not read anew:`, messageOf(error))
      for (const id of ids) changed.add(id)
      setTimeout(readWaiting, TRY_AGAIN_MS)
    }
  }
  const readWaiting = oneAtATime(async () => {
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    await Promise.all([...waiting].map(readKind))
  })
  const hear = ({ kind, id, changed_at }: Change) => {
    if (heard.get(id) === changed_at) return
    heard.set(id, changed_at)
    // The server may tell of more than this app shows.
    waiting.get(kind)?.add(id)
    void readWaiting()
  }

  const catchUp = oneAtATime(async () => {
    const asked = Date.now()
    const seconds = Math.ceil((asked - caughtUp) / 1000) + LONGEST_WRITE_S
    const { data, error } = await db.rpc('changed_lately', { p_seconds: seconds })
    if (error) {
      console.warn('[follow] not known what changed meanwhile:', error.message)
      setTimeout(catchUp, TRY_AGAIN_MS)
      return
    }
    caughtUp = asked
    for (const change of data as Change[]) hear(change)
  })

  const hearNew = (change: Change) => {
    made.add(change.id)
    hear(change)
  }
  onRows('tovrena-records', 'changed_records', { INSERT: hearNew, UPDATE: hear }, () => void catchUp())
}
