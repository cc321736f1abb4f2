import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { PGlite } from '@electric-sql/pglite'
import pg from 'pg'
import { deploy } from '../hosted.ts'
import { applySchema } from '../schema/apply.ts'
import { seed } from '../seed/index.ts'
import { startPostgres } from './start.ts'

const read = (file: string) => readFileSync(fileURLToPath(new URL(file, import.meta.url)), 'utf8')

/** For tests: a hosted project on a real Postgres. */
export interface Project {
  /** Whom the business gets; what it deploys with. */
  address: string
  /** The superuser, who looks past every rule. */
  pool: pg.Pool
  /** The same as the embedded database answers, with a connection for each question that runs at once. */
  db: PGlite
  close(): Promise<void>
}

/** An empty project, nothing deployed yet. */
export async function emptyProject(): Promise<Project> {
  const server = await startPostgres()
  const admin = new pg.Client(server.address())
  await admin.connect()
  await admin.query(read('./project.sql'))
  await admin.query('create database business owner postgres')
  await admin.end()
  const pool = new pg.Pool({ connectionString: server.address('business'), max: 40 })
  await pool.query(read('./project-database.sql'))
  return {
    address: server.address('business', 'postgres'),
    pool,
    db: embedded(pool),
    async close() {
      await pool.end()
      await server.stop()
    },
  }
}

type Asked = pg.Pool | pg.PoolClient

const questions = (on: Asked) => ({
  query: async (sql: string, values?: unknown[]) => {
    const { rows, rowCount } = await on.query(sql, values)
    return { rows, affectedRows: rowCount }
  },
  // Server functions have another role there.
  exec: (sql: string) => on.query(sql.replace(/^set local role service$/, '$&_role')),
})

/** What the tests and server functions use of the embedded database. */
export function embedded(pool: pg.Pool): PGlite {
  const database = {
    ...questions(pool),
    async transaction<T>(work: (tx: ReturnType<typeof questions>) => Promise<T>): Promise<T> {
      const client = await pool.connect()
      try {
        await client.query('begin')
        const answer = await work(questions(client))
        await client.query('commit')
        return answer
      } catch (error) {
        await client.query('rollback')
        throw error
      } finally {
        client.release()
      }
    },
  }
  return database as unknown as PGlite
}

/** A project with this version on it. Closing the database ends its server. */
export async function deployedProject(): Promise<PGlite> {
  const project = await emptyProject()
  await deploy(project.address)
  return Object.assign(project.db, { close: project.close })
}

/** The demo business, where each question has its own connection. Closing the database ends its server. */
export async function busyDatabase(): Promise<PGlite> {
  const server = await startPostgres()
  // The schema is asked for ahead of the answers.
  const pool = new pg.Pool({ connectionString: server.address(), max: 40, pipeline: true })
  const db = embedded(pool)
  await db.transaction((tx) => applySchema(tx, 'local'))
  await seed(db, 'demo')
  return Object.assign(db, {
    async close() {
      await pool.end()
      await server.stop()
    },
  })
}
