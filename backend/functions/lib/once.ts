import { setTimeout as wait } from 'node:timers/promises'
import { SESSION_ENDED } from '../../identity.ts'
import { Refusal } from '../call.ts'
import type { Database } from './rows.ts'

/** A second request waits this long for the answer of the first. */
const PATIENCE = 2_000
const LOOK_AGAIN = 100

export const stillUndecided = () => new Refusal(409, 'This is still being processed. Please wait a moment.')

/** Sentences for the user, whether a function or a procedure raised them. They say that nothing was done. */
export const isRefusal = (error: unknown) =>
  error instanceof Refusal ||
  (error instanceof Error && 'code' in error && (error.code === 'P0001' || error.code === SESSION_ENDED))

export interface Request<Answer> {
  /** The same for every repeat of the request. */
  key: string
  /** What a repeat has to ask for again; the same key with something else is refused. */
  asked?: string
  work: () => Promise<Answer>
  /** After how many minutes without an answer the work is begun anew; else it stays undecided. */
  againAfter?: number
  /** Whether the answer tells of something done. Else, and after a refusal, the next request tries again. */
  isDone?: (answer: Answer) => boolean
}

/**
 * Does the work of a request that browsers and people repeat when its answer gets lost: every repeat gets the first
 * answer. What broke off in between stays undecided, because nobody knows whether the outside service did its part.
 */
export async function once<Answer extends object>(db: Database, request: Request<Answer>): Promise<Answer> {
  const { key, asked = '', againAfter = null } = request
  const until = Date.now() + PATIENCE
  for (;;) {
    const claimed = await db.query(
      `insert into app.requests as r (key, asked) values ($1, $2) on conflict (key) do update set created_at = now()
        where r.answer is null and r.created_at < now() - make_interval(mins => $3) returning key`,
      [key, asked, againAfter],
    )
    if (claimed.rows.length) return doNow(db, request)

    const { rows } = await db.query<{ asked: string; answer: Answer | null }>(
      'select asked, answer from app.requests where key = $1',
      [key],
    )
    const first = rows[0]
    if (first && first.asked !== asked) {
      throw new Refusal(400, 'This request was already made with other details. Please start again.')
    }
    if (first?.answer) return first.answer
    if (Date.now() > until) throw stillUndecided()
    await wait(LOOK_AGAIN)
  }
}

async function doNow<Answer>(db: Database, { key, work, isDone = () => true }: Request<Answer>): Promise<Answer> {
  const release = () => db.query('delete from app.requests where key = $1', [key])
  let answer: Answer
  try {
    answer = await work()
  } catch (error) {
    if (isRefusal(error)) await release()
    throw error
  }
  // What is done is told as done, even when it can't be kept for the next request.
  const kept = isDone(answer)
    ? db.query('update app.requests set answer = $2 where key = $1', [key, JSON.stringify(answer)])
    : release()
  await kept.catch((error) => console.error('The answer of a request was not kept:', error))
  return answer
}
