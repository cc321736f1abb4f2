import { isUnanswered } from '../platform/rows.ts'
import type { Answer, CallOptions } from '../platform/server-functions.ts'
import { callFunction } from '../platform/server-functions.ts'
import { newId } from '../rules/values/new-id.ts'
import { db } from './backend.ts'

/**
 * What was sent and got no answer may have arrived. The same once more keeps its id, also from a dialog that was closed and
 * opened again, and the back end does nothing twice under one id.
 */
const unanswered = new Map<string, { id: string; at: number }>()

/** Whoever sends the same so much later means a second one, such as for a second trip. */
export const LASTS_MS = 600_000

/** Nobody should wait longer for an answer that doesn't come. */
const LIMIT_MS = 45_000

function sentAs(what: unknown): string | undefined {
  const before = unanswered.get(JSON.stringify(what))
  return before && Date.now() - before.at < LASTS_MS ? before.id : undefined
}

/** The id under which `once` sends it: another form may have done so before, without an answer. */
export const idOf = (what: unknown, ownId: string): string => sentAs(ownId) ?? sentAs(what) ?? ownId

/**
 * `what` tells one thing from another: a message and whom it goes to, or all that was typed of a new record. `ownId` is
 * that of the form: corrected there, it stays the same record.
 */
export async function once<Result>(
  what: unknown,
  send: (id: string) => Promise<Result>,
  ownId = newId(),
): Promise<Result> {
  const id = idOf(what, ownId)
  const key = JSON.stringify(what)
  unanswered.set(key, { id, at: Date.now() })
  if (id !== ownId) unanswered.set(JSON.stringify(ownId), { id, at: Date.now() })
  try {
    const answer = await send(id)
    forget(id)
    return answer
  } catch (error) {
    const { status = 0 } = (error ?? {}) as { status?: number }
    const isUndecided = status === 409 || status >= 500
    if (!isUnanswered(error) && !isUndecided) forget(id)
    throw error
  }
}

function forget(id: string): void {
  for (const [name, sent] of unanswered) if (sent.id === id) unanswered.delete(name)
}

/**
 * Calls a server function that writes to people. `what` is needed where the call names figures that are other ones a moment
 * later, such as the minutes to arrival.
 */
export const sendMessage = (
  name: string,
  call: object,
  options: CallOptions,
  what: unknown = [name, call],
): Promise<Answer> => once(what, (id) => callFunction(db, name, { ...call, id }, { limitMs: LIMIT_MS, ...options }))
