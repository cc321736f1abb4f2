import type { PostgrestError } from '@supabase/supabase-js'
import { logJobActivity } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { writeJob } from '../business/jobs.ts'
import { insertOnce, isForeign } from '../business/new-rows.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findJob } from '../business/store.ts'
import { isUndone } from '../platform/refusals.ts'
import { isUnanswered, NoAnswer } from '../platform/rows.ts'
import { type Answer, type CallOptions, callFunction, FunctionError } from '../platform/server-functions.ts'

/** How everything that moves a job's money is written: send, read the job again, log. What gets no answer is sent again. */

/** Nobody should wait longer for an answer that doesn't come. */
const LIMIT_MS = 45_000

export class MoneyError extends Error {
  constructor(
    message: string,
    /** The back end refused, so nothing was done. Otherwise it may have been: try again under the same id. */
    readonly answered: boolean,
    readonly status = 0,
  ) {
    super(message)
  }
}

export const noAnswer = (message = new NoAnswer().message, status = 0) => new MoneyError(message, false, status)

export const CHECKING = 'Checking whether it was recorded…'
const ASK_AGAIN_MS = 1_500
/** For so long the server may say that it doesn't know itself, or fail. */
const UNDECIDED_MS = 60_000

/**
 * Money that was sent off keeps its id and its amount until it is known what became of it: the same is sent until there is
 * an answer, and no other press counts meanwhile. `tell` gets what the person reads while nobody answers.
 */
export async function untilKnown<Result>(send: () => Promise<Result>, tell: (text: string) => void): Promise<Result> {
  const start = Date.now()
  for (let isTold = false; ; isTold = true) {
    try {
      return await send()
    } catch (error) {
      const { status = 0 } = error as MoneyError
      const isUndecided = (status === 409 || status >= 500) && Date.now() - start > UNDECIDED_MS
      if (isUndecided || !isUnanswered(error)) throw error
    }
    if (!isTold) tell(CHECKING)
    await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS))
  }
}

/** A dialog, or what speaks in place of one. */
interface Mover {
  title: string
  setError(text: string): void
}

/** What is on its way, by the job, the customer or the gift card whose money or price it changes. */
const underWay = new Map<string, { title: string; end: Promise<unknown> }>()

export const isAnythingOnItsWay = () => underWay.size > 0
export const onItsWay = (of: string) => underWay.get(of)

/** The same for one thing at a time: whichever dialog asks, nothing else moves there until this is known. */
export async function moveMoney<Result>(of: string, send: () => Promise<Result>, by: Mover): Promise<Result> {
  if (underWay.has(of)) {
    throw new MoneyError('What was done before is still being checked. Try again in a moment.', true)
  }
  const end = untilKnown(send, (text) => by.setError(text))
  underWay.set(of, { title: by.title, end })
  try {
    return await end
  } finally {
    underWay.delete(of)
  }
}

interface Write<Result> {
  /** Gives nothing when the answer doesn't say what was done. */
  send: () => Promise<Result | undefined>
  /** What the job shows of this write, for when its answer was lost; undefined while it isn't there. */
  find: (job: JobRecord) => Result | undefined | Promise<Result | undefined>
  /** The line for the job's activity, and its id, for what a server function did without one. Others travel by `telling`. */
  log?: (result: Result) => string | null
  logId?: string
}

/** Throws a `MoneyError`. */
export async function writeMoney<Result>(jobId: string, { send, find, log, logId }: Write<Result>): Promise<Result> {
  const write = async () => {
    const answer = await send()
    if (answer === undefined) throw noAnswer()
    return answer
  }
  const result = await writeJob(jobId, write, (job) => job && find(job)).catch((error) => {
    throw error instanceof MoneyError ? error : noAnswer()
  })
  const [job, line] = [findJob(jobId), log?.(result)]
  if (job && line) logJobActivity(job, line, logId)
  return result
}

interface Request<Data> extends PromiseLike<{ data: Data; error: PostgrestError | null; status: number }> {
  abortSignal(signal: AbortSignal): this
}

const limited = <Data>(request: Request<Data>) => request.abortSignal(AbortSignal.timeout(LIMIT_MS))

const failure = ({ message }: PostgrestError, status: number) =>
  isUndone({ status }) ? new MoneyError(message, true, status) : noAnswer(undefined, status)

/** Asks the database for a change and gives what it answers. */
export async function ask<Data>(request: Request<Data>): Promise<Data> {
  const { data, error, status } = await limited(request)
  if (error) throw failure(error, status)
  return data
}

/** Inserts a row whose id was made here; one that stands already counts as stored. Answers whether it is new. */
export async function insert(request: Request<null>): Promise<boolean> {
  const answer = await limited(request)
  if (isForeign(answer)) throw noAnswer()
  return insertOnce(Promise.resolve(answer)).catch((error) => {
    throw failure(error, answer.status)
  })
}

/** Asks a server function. It answers 409 while an earlier request with the same id is undecided. */
export async function askServer(name: string, body: object, options: CallOptions): Promise<Answer> {
  try {
    return await callFunction(db, name, body, { limitMs: LIMIT_MS, ...options })
  } catch (error) {
    if (!(error instanceof FunctionError)) throw noAnswer()
    const { message, status } = error
    throw new MoneyError(message, isUndone(error) && status !== 409, status)
  }
}
