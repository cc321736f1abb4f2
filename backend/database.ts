import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PGlite } from '@electric-sql/pglite'
import { keptCopy, versionOf } from './copies.ts'
import { applySchema, makeFirstTables, recordTables, schemaFiles } from './schema/apply.ts'

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const PACKAGES = at('../package-lock.json')

/** Changes with the tables, the procedures and the database itself. */
export function schemaVersion(): string {
  return versionOf([PACKAGES, ...schemaFiles()])
}

export interface DatabaseSource {
  /** Folder that keeps the data; without one the database lives in memory. */
  folder?: string
  /** A copy made with `dumpDataDir`, opened in memory. */
  copy?: Blob
}

/** As it is found; a new one is blank. */
export async function openAsItIs({ folder, copy }: DatabaseSource = {}): Promise<PGlite> {
  const stands = folder !== undefined && existsSync(join(folder, 'PG_VERSION'))
  const begin = copy ?? (stands ? undefined : await keptCopy('blank', versionOf([PACKAGES]), blankDatabase))
  return PGlite.create({ dataDir: folder, loadDataDir: begin })
}

/** Opens the database and builds the schema when it is new. */
export async function openDatabase(source: DatabaseSource = {}): Promise<PGlite> {
  const db = await openAsItIs(source)
  const { rows } = await db.query<{ built: boolean }>(
    `select to_regclass('public.business_settings') is not null as built`,
  )
  if (!rows[0]?.built) await bringUpToDate(db)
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

/** Every column with its type. */
const COLUMNS = `
  select string_agg(format('%s.%s %s', attrelid::regclass, attname, format_type(atttypid, atttypmod)), ', '
    order by attrelid::regclass::text, attname) as columns
  from pg_attribute join pg_class c on c.oid = attrelid
  where relkind = 'r' and relnamespace in ('public'::regnamespace, 'app'::regnamespace) and attnum > 0 and not attisdropped`

/** A database with the tables of the first change, as every one began before changes were recorded. */
export async function firstTables(folder?: string): Promise<PGlite> {
  const db = await openAsItIs({ folder })
  await makeFirstTables(db)
  return db
}

async function hasFirstTables(db: PGlite): Promise<boolean> {
  const first = await firstTables()
  try {
    const [own, wanted] = await Promise.all([db, first].map((one) => one.query<{ columns: string }>(COLUMNS)))
    return own?.rows[0]?.columns === wanted?.rows[0]?.columns
  } finally {
    await first.close()
  }
}

/** All or nothing: what can't be brought to this version stays as it is. */
export async function bringUpToDate(db: PGlite): Promise<void> {
  const { rows } = await db.query<{ unrecorded: boolean }>(`
    select to_regclass('public.business_settings') is not null
      and to_regclass('supabase_migrations.schema_migrations') is null as unrecorded`)
  const adopted = rows[0]?.unrecorded === true && (await hasFirstTables(db))
  await db.transaction(async (tx) => {
    if (adopted) await recordTables(tx)
    await applySchema(tx, 'local')
  })
}
