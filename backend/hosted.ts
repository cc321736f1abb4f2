import { setTimeout as wait } from 'node:timers/promises'
import pg from 'pg'
import { slugify } from '../src/shared/rules/catalog/catalog-names.ts'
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

/** Every request asks the last two while it holds others. */
const TABLES = `
  select string_agg(oid::regclass::text, ', ' order by relname in ('employees', 'business_settings'), oid desc) as names
  from pg_class
  where relkind in ('r', 'p', 'v') and relnamespace in (to_regnamespace('public'), to_regnamespace('app'))
      and relowner = current_user::regrole
    or oid = to_regclass('storage.objects') and has_table_privilege(oid, 'update')`

/** Less than the second after which Postgres looks for requests that block each other, and breaks one off. */
const PATIENCE_MS = 500
const ATTEMPTS = 60

/**
 * Keeps Postgres's own clean-up away. It lets go of a table only for somebody who waits longer than that second, which
 * nobody may do who holds up people; this lock holds up none.
 */
const CLEAN_UP_PATIENCE_MS = 30_000

const isTooLate = (error: unknown) => error instanceof pg.DatabaseError && error.code === '57014'

/** In one text: between two answers everybody would wait. */
async function lock(client: pg.Client, tables: string, mode: string, patienceMs: number): Promise<void> {
  await client.query(`set local statement_timeout = ${patienceMs}`)
  await client.query(`lock table ${tables} in ${mode} mode; set local statement_timeout = 0`)
}

/**
 * Has all tables to itself before anything is changed. Taken one by one on the way, they would go to and fro with the
 * requests of people who are working, and a payment could be broken off.
 */
async function holdTables(client: pg.Client): Promise<void> {
  const { rows } = await client.query<{ names: string | null }>(TABLES)
  const tables = rows[0]?.names
  if (!tables) return
  const tooBusy = new Error('The tables are too busy. Run it again at a quieter time.')
  await lock(client, tables, 'share update exclusive', CLEAN_UP_PATIENCE_MS).catch((error) => {
    throw isTooLate(error) ? tooBusy : error
  })
  await client.query('savepoint free')
  for (let attempt = 1; ; attempt++) {
    try {
      return await lock(client, tables, 'access exclusive', PATIENCE_MS)
    } catch (error) {
      if (!isTooLate(error)) throw error
      if (attempt === ATTEMPTS) throw tooBusy
      await client.query('rollback to free')
      await wait(PATIENCE_MS)
    }
  }
}

/** Of a deployment whose network is gone, so that nobody waits long for the tables that it holds. */
const SILENCE_MS = 5000

const literal = (value: unknown): string =>
  Array.isArray(value) ? `array[${value.map(literal).join(', ')}]::text[]` : pg.escapeLiteral(String(value))

/**
 * The question with its values in it, as one message. Postgres waits without an end for the rest of one that comes in
 * several.
 */
export const inOneMessage = (sql: string, values: unknown[] = []): string =>
  sql.replace(/\$(\d+)/g, (_, number) => literal(values[number - 1]))

/** The connection broke while everything was being kept; only the database knows whether it was. */
export class Unanswered extends Error {}

async function inTransaction<T>(address: string, work: (client: pg.Client) => Promise<T>): Promise<T> {
  const client = new pg.Client({
    connectionString: connectionTo(address),
    application_name: 'tovrena deploy',
    connectionTimeoutMillis: 20_000,
    keepAlive: true,
    keepAliveInitialDelayMillis: SILENCE_MS,
    // Sends what is asked before the answers to the questions before it.
    pipeline: true,
  })
  // A connection that breaks fails the query that waits for it.
  client.on('error', () => {})
  await client.connect()
  try {
    await client.query(`begin; set local idle_in_transaction_session_timeout = ${SILENCE_MS}`)
    const answer = await work(client)
    await client.query('commit').catch((error) => {
      throw error instanceof pg.DatabaseError ? error : new Unanswered('The last answer of the database was lost.')
    })
    return answer
  } finally {
    // Ends a transaction that was not committed.
    await client.end()
  }
}

/** Brings a hosted database to this version, all or nothing. Answers the changes of structure that it was missing. */
export const deploy = (address: string, changes?: Change[]): Promise<string[]> =>
  inTransaction(address, async (client) => {
    const transaction: Transaction = {
      exec: (sql) => client.query(sql),
      query: (sql, values) => client.query(inOneMessage(sql, values)) as never,
    }
    await client.query('set local statement_timeout = 0')
    // Two at once would both find the same changes missing. Nobody else waits for this.
    await client.query(`select pg_advisory_xact_lock(hashtext('tovrena schema'))`)
    return applySchema(transaction, 'hosted', changes, () => holdTables(client))
  })

export const hasBusiness = (address: string): Promise<boolean> =>
  inTransaction(address, async (client) => {
    const { rowCount } = await client.query('select from public.business_settings limit 1')
    return Boolean(rowCount)
  })

/** A new business with its Owner, who then adds everything else in the console. Answers its name in addresses. */
export const addBusiness = (
  address: string,
  { name, timeZone }: { name: string; timeZone: string },
  owner: { name: string; email: string },
): Promise<string> =>
  inTransaction(address, async (client) => {
    const id = slugify(name, 'business')
    const [first, ...last] = owner.name.split(/\s+/)
    await client.query(
      'insert into public.business_settings (business_id, name, email, locale_prefs) values ($1, $2, $3, $4)',
      [id, name, owner.email, { timezone: timeZone }],
    )
    await client.query(
      `insert into public.employees (business_id, first_name, last_name, email, role) values ($1, $2, $3, $4, 'Owner')`,
      [id, first, last.join(' '), owner.email],
    )
    return id
  })
