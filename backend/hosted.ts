import pg from 'pg'
import { applySchema, type Change, type Transaction } from './schema/apply.ts'

const OWN_MACHINE = ['localhost', '127.0.0.1', '[::1]', '']

/** Encrypted unless it stays on the machine; `sslmode` means what it means to every other Postgres tool. */
function connectionTo(address: string): string {
  const url = new URL(address)
  if (!url.searchParams.has('sslmode') && !OWN_MACHINE.includes(url.hostname))
    url.searchParams.set('sslmode', 'require')
  if (url.searchParams.has('sslmode')) url.searchParams.set('uselibpqcompat', 'true')
  return url.href
}

/** Brings a hosted database to this version, all or nothing. Answers the changes of structure that it was missing. */
export async function deploy(address: string, changes?: Change[]): Promise<string[]> {
  const client = new pg.Client({ connectionString: connectionTo(address), application_name: 'tovrena deploy' })
  // A connection that breaks fails the query that waits for it.
  client.on('error', () => {})
  await client.connect()
  const transaction: Transaction = {
    exec: (sql) => client.query(sql),
    query: (sql, values) => client.query(sql, values) as never,
  }
  try {
    await client.query('begin')
    // People go on working; waiting for them longer would make everybody wait.
    await client.query(`set local lock_timeout = '10s'`)
    await client.query('set local statement_timeout = 0')
    const applied = await applySchema(transaction, 'hosted', changes)
    await client.query('commit')
    return applied
  } finally {
    // Ends a transaction that was not committed.
    await client.end()
  }
}
