import { backEndFetch, noAnswer } from './back-end-fetch.ts'
import type { Db } from './client.ts'
import { accessToken } from './page-person.ts'
import { BACKEND_URL, PUBLIC_KEY } from './settings.ts'

export type Answer = Record<string, unknown>

export interface CallOptions {
  /** What the user reads when the server gives no reason of its own. */
  fallback: string
  /** Refuses without a signed-in person instead of using the public key. */
  signedIn?: boolean
  /** Some functions report a failure inside a successful answer. */
  errorInAnswer?: boolean
  /** How long to wait for the answer. */
  limitMs?: number
}

/** What a server function refused or failed at. Errors of another kind mean that no answer came. */
export class FunctionError extends Error {
  readonly answered = true
  constructor(
    message: string,
    readonly status: number,
  ) {
    super(message)
  }
}

/** The access token of the signed-in person, else the public key. */
export async function sessionBearer(db: Db): Promise<string> {
  return (await accessToken(db)) ?? PUBLIC_KEY
}

/** The one caller of the server functions. Throws an error whose message the user can read. */
export async function callFunction(db: Db, name: string, body: object, options: CallOptions): Promise<Answer> {
  const token = await accessToken(db)
  if (options.signedIn && !token) throw new Error('You must be signed in to do this.')
  const response = await backEndFetch(`${BACKEND_URL}/functions/v1/${name}`, {
    method: 'POST',
    headers: {
      'Content-Type': 'application/json',
      Authorization: `Bearer ${token ?? PUBLIC_KEY}`,
      apikey: PUBLIC_KEY,
    },
    body: JSON.stringify(body),
    signal: options.limitMs ? AbortSignal.timeout(options.limitMs) : null,
  })
  // One that can't be read says nothing about what was done.
  const answer: Answer | null = await response.json().catch(() => null)
  if (!answer) throw noAnswer()
  if (!response.ok || (options.errorInAnswer && answer.error)) {
    const reason = typeof answer.error === 'string' && answer.error ? answer.error : options.fallback
    throw new FunctionError(reason, response.status)
  }
  return answer
}
