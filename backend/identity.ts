import type { PGlite, Transaction } from '@electric-sql/pglite'

/** Whom the database is asked for. Row rules and procedures read these settings and nothing else. */
export interface Identity {
  role: 'anon' | 'authenticated' | 'service'
  userId?: string
  email?: string
  /** The business header of the request; absent on the sign-in page and on realtime channels. */
  business?: string
}

export const SERVICE: Identity = { role: 'service' }

/** Runs the work in one transaction that sees the database as this person does. */
export function as<T>(db: PGlite, who: Identity, work: (tx: Transaction) => Promise<T>): Promise<T> {
  const claims = JSON.stringify({ sub: who.userId, email: who.email, role: who.role })
  const headers = JSON.stringify(who.business === undefined ? {} : { 'x-tovrena-business': who.business })
  return db.transaction(async (tx) => {
    await tx.query(`select set_config('request.jwt.claims', $1, true), set_config('request.headers', $2, true)`, [
      claims,
      headers,
    ])
    await tx.exec(`set local role ${who.role}`)
    return work(tx)
  }) as Promise<T>
}
