import { createHash } from 'node:crypto'
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import type { PGlite } from '@electric-sql/pglite'
import { openDatabase } from '../database.ts'
import { type SeedKind, seed } from '../seed/index.ts'

export const SEED_KINDS: readonly SeedKind[] = ['demo', 'test', 'empty']

const at = (path: string) => fileURLToPath(new URL(path, import.meta.url))
const COPIES = at('../../.data/copies/')

/** Everything a fresh database is made of. */
const SOURCES = [
  '../schema/',
  '../seed/',
  '../../src/shared/rules/',
  '../../src/shared/platform/demo-tenant.ts',
  '../../package-lock.json',
]

function sourceFiles(path: string): string[] {
  if (!path.endsWith('/')) return [path]
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !entry.name.endsWith('.test.ts'))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()
}

function versionOf(...sources: string[]): string {
  const hash = createHash('sha256')
  for (const file of sources.flatMap((path) => sourceFiles(at(path)))) hash.update(readFileSync(file))
  return hash.digest('hex').slice(0, 16)
}

/** Changes with the schema, the seed and the business day, on which all dates of the seed hang. */
function copyName(kind: SeedKind): string {
  const day = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/New_York' }).format()
  return `seed-${kind}-${versionOf(...SOURCES)}-${day}`
}

/** Takes the right to make a copy; a lock whose process died on the way counts for two minutes. */
function claim(lock: string): boolean {
  try {
    closeSync(openSync(lock, 'wx'))
    return true
  } catch {
    const since = statSync(lock, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
    if (Date.now() - since > 120_000) rmSync(lock, { force: true })
    return false
  }
}

/**
 * A freshly seeded database. Making one takes seconds, so that copies are kept for the next reset or test server, and
 * of many servers that start at once a single one makes the copy.
 */
async function seededCopy(kind: SeedKind): Promise<Blob> {
  const name = copyName(kind)
  const file = join(COPIES, name)
  const lock = `${file}.lock`
  mkdirSync(COPIES, { recursive: true })
  while (!existsSync(file)) {
    if (!claim(lock)) {
      await wait(200)
      continue
    }
    try {
      writeFileSync(`${file}.new`, await makeCopy(kind))
      renameSync(`${file}.new`, file)
    } finally {
      rmSync(lock, { force: true })
    }
    for (const old of readdirSync(COPIES))
      if (old.startsWith(`seed-${kind}-`) && !old.startsWith(name)) rmSync(join(COPIES, old), { force: true })
  }
  return new Blob([readFileSync(file)])
}

async function makeCopy(kind: SeedKind): Promise<Buffer> {
  const db = await openDatabase()
  try {
    await seed(db, kind)
    return Buffer.from(await (await db.dumpDataDir('none')).arrayBuffer())
  } finally {
    await db.close()
  }
}

/** The server's one database, which a reset replaces under running requests. */
export class Data {
  /** Settles when the database can be asked; a reset puts a new promise here. */
  open: Promise<PGlite>

  constructor(
    /** Where the data stays over restarts; without a folder it lives in memory. */
    private readonly folder: string | undefined,
    seed: SeedKind,
    /** Runs on every newly opened database before anybody else asks it. */
    private readonly opened: (db: PGlite) => Promise<void>,
  ) {
    this.open = this.start(seed)
    this.open.catch(() => {})
  }

  private async start(seed: SeedKind): Promise<PGlite> {
    const kept = this.folder !== undefined && existsSync(join(this.folder, 'PG_VERSION'))
    const version = `${this.folder}.schema`
    if (kept && (!existsSync(version) || readFileSync(version, 'utf8') !== versionOf('../schema/')))
      console.warn('The database was made with an older schema. "npm run reset" makes a new one.')
    return this.load(kept ? undefined : await seededCopy(seed))
  }

  private async load(copy?: Blob): Promise<PGlite> {
    const db = await openDatabase({ folder: this.folder, copy })
    if (this.folder && copy) writeFileSync(`${this.folder}.schema`, versionOf('../schema/'))
    await this.opened(db)
    return db
  }

  async reset(kind: SeedKind): Promise<void> {
    const copy = await seededCopy(kind)
    const old = this.open
    this.open = (async () => {
      await closeWhenIdle(await old)
      if (this.folder) rmSync(this.folder, { recursive: true, force: true })
      return this.load(copy)
    })()
    await this.open
  }

  async close(): Promise<void> {
    await closeWhenIdle(await this.open)
  }
}

/** Transactions wait for each other, so that an empty one ends after all that were asked for before it. */
async function closeWhenIdle(db: PGlite): Promise<void> {
  await db.transaction(async () => {})
  await db.close()
}
