import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { PGlite } from '@electric-sql/pglite'
import * as TovrenaTZ from '../../src/shared/rules/time/tz.ts'
import { keptCopy, versionOf, withImports } from '../copies.ts'
import { bringUpToDate, openDatabase, schemaVersion } from '../database.ts'
import { HARBOR_ZONE } from '../seed/harbor.ts'
import { type SeedKind, seed } from '../seed/index.ts'
import { upkeep } from '../upkeep.ts'

export const SEED_KINDS: readonly SeedKind[] = ['demo', 'test', 'empty']

/** Many writes that follow each other are looked after together. */
const UPKEEP_AFTER_MS = 500

const SEED = fileURLToPath(new URL('../seed/index.ts', import.meta.url))

/** A freshly seeded database, as it is on this day of both businesses: all dates of the seed hang on it. */
function seededCopy(kind: SeedKind): Promise<Blob> {
  const days = [TovrenaTZ.DEFAULT, HARBOR_ZONE].map((zone) => TovrenaTZ.businessDay(zone)).join('-')
  return keptCopy(`seed-${kind}`, `${schemaVersion()}-${versionOf(withImports(SEED))}-${days}`, async () => {
    const db = await openDatabase()
    await seed(db, kind)
    await upkeep(db)
    return db
  })
}

/** The server's one database, which a reset replaces under running requests. */
export class Data {
  /** Settles when the database can be asked; a reset puts a new promise here. */
  open: Promise<PGlite>
  private upkeep?: NodeJS.Timeout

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
    const { folder } = this
    if (!folder || !existsSync(join(folder, 'PG_VERSION')) || existsSync(`${folder}.unfinished`))
      return this.begin(await seededCopy(seed))
    const db = await openDatabase({ folder })
    const version = `${folder}.schema`
    if (!existsSync(version) || readFileSync(version, 'utf8') !== schemaVersion()) {
      try {
        await bringUpToDate(db)
      } catch (error) {
        await db.close()
        throw error
      }
      writeFileSync(version, schemaVersion())
    }
    await upkeep(db)
    return this.use(db)
  }

  /** Replaces what the folder holds. One that was broken off on the way is begun anew at the next start. */
  private async begin(copy: Blob): Promise<PGlite> {
    const { folder } = this
    if (!folder) return this.use(await openDatabase({ copy }))
    mkdirSync(dirname(folder), { recursive: true })
    writeFileSync(`${folder}.unfinished`, '')
    rmSync(folder, { recursive: true, force: true })
    const db = await openDatabase({ folder, copy })
    writeFileSync(`${folder}.schema`, schemaVersion())
    rmSync(`${folder}.unfinished`)
    return this.use(db)
  }

  private async use(db: PGlite): Promise<PGlite> {
    await this.opened(db)
    return db
  }

  /** To be told after every request that may have written. */
  written(): void {
    this.upkeep ??= setTimeout(() => {
      this.upkeep = undefined
      // Without it everything works, only slower; a reset or the server's end may close the database under it.
      this.open.then(upkeep).catch(() => {})
    }, UPKEEP_AFTER_MS).unref()
  }

  async reset(kind: SeedKind): Promise<void> {
    const copy = await seededCopy(kind)
    const old = this.open
    this.open = (async () => {
      // One that could not be opened needs no closing, and is what a reset is for.
      const sessions = await old.then(lastSessions, () => [])
      const db = await this.begin(copy)
      await db.query(SIGN_IN_AGAIN, [JSON.stringify(sessions)])
      return db
    })()
    await this.open
  }

  async close(): Promise<void> {
    await closeWhenIdle(await this.open)
  }
}

/** Open pages stay signed in over a reset, as far as their people still have an account. */
const SIGN_IN_AGAIN = `insert into auth.sessions
  select kept.* from jsonb_populate_recordset(null::auth.sessions, $1) kept join auth.users on users.id = user_id`

async function lastSessions(db: PGlite): Promise<unknown[]> {
  const { rows } = await db.query('select * from auth.sessions')
  await closeWhenIdle(db)
  return rows
}

/** Transactions wait for each other, so that an empty one ends after all that were asked for before it. */
async function closeWhenIdle(db: PGlite): Promise<void> {
  await db.transaction(async () => {})
  await db.close()
}
