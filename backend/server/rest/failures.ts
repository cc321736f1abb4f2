/*
 * Turns whatever was thrown while answering a request into a Failure with an HTTP status, or
 * passes on one that is already fit to send. Unknown errors are logged and answered with a general
 * text, so their message stays on the server.
 */
import { ConnectionLost } from '../../functions/call.ts'
import { SESSION_ENDED } from '../../identity.ts'
import { Failure } from '../http.ts'

const STATUS: Record<string, number> = {
  [SESSION_ENDED]: 401,
  '23503': 409,
  '23505': 409,
  '42501': 403,
  '42883': 404,
  '42P01': 404,
}

interface DatabaseError extends Error {
  code: string
  detail?: string
  hint?: string
  /** The values of the question. */
  params?: unknown
}

export function isDatabaseError(error: unknown): error is DatabaseError {
  return error instanceof Error && 'code' in error && typeof error.code === 'string' && /^[0-9A-Z]{5}$/.test(error.code)
}

/** What the database refused, told in the form and with the status that the client library expects. */
export function restFailure(error: unknown, anonymous: boolean): Failure | ConnectionLost {
  if (error instanceof Failure || error instanceof ConnectionLost) return error
  if (!isDatabaseError(error)) {
    console.error(error)
    return new Failure(500, 'The server could not answer this request.', 'XX000')
  }
  // Internal and resource errors count as the server's own and are logged; a code without an
  // entry, such as 23514 for a violated check, becomes 400.
  const status = /^(XX|53|57|58)/.test(error.code) ? 500 : (STATUS[error.code] ?? 400)
  if (status === 500) console.error(error)
  return new Failure(
    status === 403 && anonymous ? 401 : status,
    error.message,
    error.code,
    error.detail ?? null,
    error.hint ?? null,
  )
}
