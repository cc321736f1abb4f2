/**
 * Writes what a business has in its database after some days with a version that landed: `npx tsx
 * scripts/former-version.ts COMMIT`. Tests bring it forward to the version at hand.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { PGlite } from '@electric-sql/pglite'
import pg from 'pg'
import { keepFormer, type Part } from '../backend/former/former.ts'
import { inOneMessage } from '../backend/hosted.ts'
import { emptyProject } from '../backend/real-postgres/project.ts'
import type { applySchema, Home, Transaction } from '../backend/schema/apply.ts'
import { RunningSystem } from '../tests/running-system.ts'
import { workAWeek } from './week-of-work.ts'

const HERE = fileURLToPath(new URL('..', import.meta.url))
const git = (...words: string[]) => execFileSync('git', words, { cwd: HERE, encoding: 'utf8' }).trim()

/** Everything of the system; of what the local server keeps besides, the accounts alone. */
const TABLES = `
  select oid::regclass::text as name from pg_class
  where relkind = 'r' and (relnamespace in ('public'::regnamespace, 'app'::regnamespace) or oid = 'auth.users'::regclass)
  order by relnamespace::regnamespace::text, relname`

/** Row by row, so that a difference between two versions can be read. */
async function rowsOf(db: PGlite): Promise<Part[]> {
  const parts: Part[] = []
  for (const { name } of (await db.query<{ name: string }>(TABLES)).rows) {
    // Columns that are null are left out, and `jsonb_populate_recordset` makes them null again on
    // the way back.
    const { rows } = await db.query<{ row: string }>(`select (
      select jsonb_object_agg(key, value) from jsonb_each(to_jsonb(t)) where value <> 'null')::text as row from ${name} t`)
    if (!rows.length) continue
    // Doubled quotes keep a value such as O'Neil inside the SQL string.
    const list = rows.map(({ row }) => row.replaceAll("'", "''")).join(',\n')
    // The delete clears rows that the schema brought itself, or their keys could clash with the
    // ones inserted here.
    const sql = `delete from ${name};\ninsert into ${name} select * from jsonb_populate_recordset(null::${name}, '[\n${list}\n]');`
    parts.push({ home: name.startsWith('auth.') ? 'local' : 'both', sql })
  }
  return parts
}

/** What that version asks a new database for. */
async function asked(apply: typeof applySchema, home: Home, db: Transaction): Promise<string[]> {
  // Statements are noted and run as well, since later ones build on what earlier ones made.
  const statements: string[] = []
  await apply(
    {
      exec: (sql) => {
        statements.push(sql)
        return db.exec(sql)
      },
      query: (sql, values = []) => {
        // A plain read changes nothing and is left out. A select that calls `set_config` changes a
        // setting, so it is noted.
        const isReading = /^\s*select\b/.test(sql) && !sql.includes('set_config')
        if (!isReading) statements.push(`${inOneMessage(sql, values)};`)
        return db.query(sql, values)
      },
    },
    home,
  )
  return statements
}

/** Both lists as one, in the order of each. */
function joined(local: string[], hosted: string[]): Part[] {
  // Each local statement is looked for in the hosted list from `next` on, so neither list loses
  // its order. Local a, b, c and hosted a, x, c give a for both, b local, x hosted and c for both.
  const parts: Part[] = []
  let next = 0
  for (const sql of local) {
    const at = hosted.indexOf(sql, next)
    if (at < 0) parts.push({ home: 'local', sql })
    else {
      parts.push(...hosted.slice(next, at).map((own): Part => ({ home: 'hosted', sql: own })), { home: 'both', sql })
      next = at + 1
    }
  }
  return [...parts, ...hosted.slice(next).map((sql): Part => ({ home: 'hosted', sql }))]
}

/** The schema, and the rows that it brings itself. */
async function madeBy(tree: string): Promise<{ schema: Part[]; own: Part[] }> {
  const { applySchema: apply } = await import(pathToFileURL(join(tree, 'backend/schema/apply.ts')).href)
  const db = await PGlite.create()
  const local = await db.transaction((tx) => asked(apply, 'local', tx))
  const own = await rowsOf(db)
  await db.close()

  const project = await emptyProject()
  const client = new pg.Client(project.address)
  await client.connect()
  // Nothing commits this transaction: ending the connection rolls it back, as the noted statements
  // are all that is needed from it.
  await client.query('begin')
  const hosted = await asked(apply, 'hosted', {
    exec: (sql) => client.query(sql),
    query: (sql, values) => client.query(sql, values) as never,
  })
  await client.end()
  await project.close()
  return { schema: joined(local, hosted), own }
}

const commit = git('rev-parse', '--short=7', process.argv[2] ?? 'HEAD')
const home = mkdtempSync(join(tmpdir(), 'tovrena-former-'))
const tree = join(home, 'tree')
// The commit gets a folder of its own, so the working copy and its unsaved changes stay as they
// are.
git('worktree', 'add', '--detach', tree, commit)
try {
  const lock = 'package-lock.json'
  // With the same lock file the packages installed here fit, and a link is enough; otherwise that
  // version installs its own.
  if (readFileSync(join(tree, lock), 'utf8') === readFileSync(join(HERE, lock), 'utf8'))
    symlinkSync(join(HERE, 'node_modules'), join(tree, 'node_modules'))
  else execFileSync('npm', ['ci'], { cwd: tree, stdio: 'inherit' })

  const [data, site] = [join(home, 'data'), join(home, 'site')]
  mkdirSync(site)
  const system = await RunningSystem.start({ data: ['--data', data, '--seed', 'test'], pages: ['--site', site], tree })
  try {
    await workAWeek(system)
  } finally {
    await system.stop()
  }
  // Opens the folder that the system wrote to. The system has to have stopped by now, as a PGlite
  // folder is for one process at a time.
  const db = await PGlite.create(join(data, 'database'))
  const { schema, own } = await madeBy(tree)
  // Compares whole tables: one that holds just what the schema brought is dropped, one with a
  // single row more is written in full.
  const filled = (await rowsOf(db)).filter(({ sql }) => !own.some((part) => part.sql === sql))
  // The order counts: rows follow the schema and the change to `replica`, which keeps ordinary
  // triggers, and with them foreign key checks, from running. So the tables can be filled by name,
  // whichever refers to which. `set local` holds until the transaction ends.
  const parts: Part[] = [
    // Hosted, the schema belongs to whoever deploys, and only the superuser writes rows past the triggers.
    { home: 'hosted', sql: 'set local role postgres;' },
    ...schema,
    { home: 'hosted', sql: 'reset role;' },
    { home: 'both', sql: 'set local session_replication_role = replica;' },
    ...filled,
  ]
  console.log(`${keepFormer(commit, parts)} is written.`)
  await db.close()
} finally {
  // Git gives up the worktree before the folder around it goes, so no entry for it is left behind.
  // `--force` lets it go with files that Git doesn't track.
  git('worktree', 'remove', '--force', tree)
  rmSync(home, { recursive: true, force: true })
}
