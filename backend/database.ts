import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PGlite } from '@electric-sql/pglite'

const SCHEMA = fileURLToPath(new URL('./schema/', import.meta.url))

/** Tables first, in the order of their numbers; procedures may name anything and follow by name. */
export function schemaFiles(): string[] {
  return ['tables', 'procedures'].flatMap((folder) =>
    readdirSync(join(SCHEMA, folder))
      .filter((name) => name.endsWith('.sql'))
      .sort()
      .map((name) => join(folder, name)),
  )
}

export interface DatabaseSource {
  /** Folder that keeps the data; without one the database lives in memory. */
  folder?: string
  /** A copy made with `dumpDataDir`, opened in memory. */
  copy?: Blob
}

/** Opens the database and builds the schema when it is new. */
export async function openDatabase(source: DatabaseSource = {}): Promise<PGlite> {
  const db = await PGlite.create({ dataDir: source.folder, loadDataDir: source.copy })
  const { rows } = await db.query<{ built: boolean }>(
    `select to_regclass('public.business_settings') is not null as built`,
  )
  if (!rows[0]?.built) await buildSchema(db)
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
