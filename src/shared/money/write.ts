import type { PostgrestError } from '@supabase/supabase-js'
import { logJobActivity } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { loadJob, writeJob } from '../business/jobs.ts'
import { insertOnce } from '../business/new-rows.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findJob } from '../business/store.ts'
import { type Answer, type CallOptions, callFunction, FunctionError } from '../platform/server-functions.ts'

/** How everything that moves a job's money is written: send, read the job again, log. */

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

export const noAnswer = (message = 'No answer. Try again.', status = 0) => new MoneyError(message, false, status)

/**
 * Ids for the rows that a dialog makes. As long as the same values are sent again the id stays, so that a press after a
 * lost answer makes no second row; other values are something new. A dialog that stays open after a success takes new ones.
 */
export function rowIds(): (values: unknown) => string {
  let last = { values: '', id: '' }
  return (values) => {
    const text = JSON.stringify(values)
    if (!last.id || last.values !== text) last = { values: text, id: crypto.randomUUID() }
    return last.id
  }
}

interface Write<Result> {
  /** Gives nothing when the answer doesn't say what was done. */
  send: () => Promise<Result | undefined>
  /** What the job shows of this write, for when its answer was lost; undefined while it isn't there. */
  find: (job: JobRecord) => Result | undefined
  /** The line for the job's activity, unless the server wrote it. */
  log?: (result: Result) => string | null
  /** The line's id, where another tab may write it as well. */
  logId?: string
}

/** Throws a `MoneyError`. */
export async function writeMoney<Result>(jobId: string, { send, find, log, logId }: Write<Result>): Promise<Result> {
  let failure = noAnswer()
  const answer = await writeJob(jobId, send).catch((error) => {
    if (error instanceof MoneyError) failure = error
    if (failure.answered) throw failure
    console.warn('[money] no answer:', error)
    return undefined
  })
  const result = answer ?? (await lookAtJob(jobId, find))
  if (result === undefined) throw failure
  const [job, line] = [findJob(jobId), log?.(result)]
  if (job && line) logJobActivity(job, line, logId)
  return result
}

async function lookAtJob<Result>(id: string, find: Write<Result>['find']): Promise<Result | undefined> {
  const job = await loadJob(id).catch(() => null)
  return job ? find(job) : undefined
}

interface Request<Data> extends PromiseLike<{ data: Data; error: PostgrestError | null; status: number }> {
  abortSignal(signal: AbortSignal): this
}

const limited = <Data>(request: Request<Data>) => request.abortSignal(AbortSignal.timeout(LIMIT_MS))

const isRefusal = (status: number) => status >= 400 && status < 500

const failure = ({ message }: PostgrestError, status: number) =>
  isRefusal(status) ? new MoneyError(message, true, status) : noAnswer(undefined, status)

/** Asks the database for a change and gives what it answers. */
export async function ask<Data>(request: Request<Data>): Promise<Data> {
  const { data, error, status } = await limited(request)
  if (error) throw failure(error, status)
  return data
}

/** Inserts a row whose id was made here; one that stands already counts as stored. Answers whether it is new. */
export async function insert(request: Request<null>): Promise<boolean> {
  const answer = await limited(request)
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
    throw new MoneyError(message, status < 500 && status !== 409, status)
  }
}
