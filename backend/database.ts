import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PGlite } from '@electric-sql/pglite'
import { keptCopy, versionOf } from './copies.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const SCHEMA = at('./schema/')
const PACKAGES = at('../package-lock.json')

/** Tables first, in the order of their numbers; procedures may name anything and follow by name. */
function schemaFiles(): string[] {
  return ['tables', 'procedures'].flatMap((folder) =>
    readdirSync(join(SCHEMA, folder))
      .filter((name) => name.endsWith('.sql'))
      .sort()
      .map((name) => join(folder, name)),
  )
}

/** Changes with the tables, the procedures and the database itself. */
export function schemaVersion(): string {
  return versionOf([PACKAGES, ...schemaFiles().map((file) => join(SCHEMA, file))])
}

export interface DatabaseSource {
  /** Folder that keeps the data; without one the database lives in memory. */
  folder?: string
  /** A copy made with `dumpDataDir`, opened in memory. */
  copy?: Blob
}

/** Opens the database and builds the schema when it is new. */
export async function openDatabase(source: DatabaseSource = {}): Promise<PGlite> {
  const stands = source.folder !== undefined && existsSync(join(source.folder, 'PG_VERSION'))
  const copy = source.copy ?? (stands ? undefined : await keptCopy('blank', versionOf([PACKAGES]), blankDatabase))
  const db = await PGlite.create({ dataDir: source.folder, loadDataDir: copy })
  const { rows } = await db.query<{ built: boolean }>(
    `select to_regclass('public.business_settings') is not null as built`,
  )
  if (!rows[0]?.built) await buildSchema(db)
  return db
}

/**
 * Sized for a business on one machine: the usual sizes make every opening clear and copy 150 MB more. Nobody creates
 * further databases, so that their templates go too.
 */
async function blankDatabase(): Promise<PGlite> {
  const db = await PGlite.create({
    initDbStartParams: ['--wal-segsize=1', '--set', 'shared_buffers=16MB', '--set', 'wal_recycle=off'],
  })
  await db.exec('update pg_database set datistemplate = false')
  await db.exec('drop database template0')
  await db.exec('drop database template1')
  return db
}

async function buildSchema(db: PGlite): Promise<void> {
  for (const file of schemaFiles()) {
    try {
      await db.exec(readFileSync(join(SCHEMA, file), 'utf8'))
    } catch (error) {
      throw new Error(`backend/schema/${file}: ${error instanceof Error ? error.message : error}`, { cause: error })
    }
  }
}
