import type { PGlite, Transaction } from '@electric-sql/pglite'

/** Whom the database is asked for. Row rules and procedures read these settings and nothing else. */
export interface Identity {
  role: 'anon' | 'authenticated' | 'service'
  userId?: string
  email?: string
  sessionId?: string
  /** The business header of the request; absent on the sign-in page. */
  business?: string
  /** The lines for the log that a change brings along. */
  told?: string
  /** Asks whether a live change may be told, which happens outside of any request. */
  isLive?: boolean
}

/** The error with which the database refuses a token whose session has ended; hosted, its name becomes the status. */
export const SESSION_ENDED = 'PT401'

export const SERVICE: Identity = { role: 'service' }

/** Runs the work in one transaction that sees the database as this person does. */
export function as<T>(db: PGlite, who: Identity, work: (tx: Transaction) => Promise<T>): Promise<T> {
  const { userId: sub, email, role, sessionId: session_id } = who
  const claims = JSON.stringify({ sub, email, role, session_id })
  const headers = who.isLive ? '' : JSON.stringify({ 'x-tovrena-business': who.business, 'x-tovrena-told': who.told })
  return db.transaction(async (tx) => {
    await tx.query(`select set_config('request.jwt.claims', $1, true), set_config('request.headers', $2, true)`, [
      claims,
      headers,
    ])
    await tx.exec(`set local role ${who.role}`)
    return work(tx)
  }) as Promise<T>
}
