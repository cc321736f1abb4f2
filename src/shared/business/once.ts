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

/** Whoever sends the same so much later means a second one. */
const LASTS_MS = 3_600_000

/** Nobody should wait longer for an answer that doesn't come. */
const LIMIT_MS = 45_000

/** `what` tells one thing from another: a message and whom it goes to, or all that was typed of a new record. */
export async function once<Result>(
  what: unknown,
  send: (id: string) => Promise<Result>,
  ownId = newId(),
): Promise<Result> {
  const key = JSON.stringify(what)
  const before = unanswered.get(key)
  const tried = before && Date.now() - before.at < LASTS_MS ? before : { id: ownId, at: Date.now() }
  unanswered.set(key, tried)
  try {
    const answer = await send(tried.id)
    unanswered.delete(key)
    return answer
  } catch (error) {
    const { status = 0 } = (error ?? {}) as { status?: number }
    const isUndecided = status === 409 || status >= 500
    if (!isUnanswered(error) && !isUndecided) unanswered.delete(key)
    throw error
  }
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
