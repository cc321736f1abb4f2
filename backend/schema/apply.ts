import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { isForTables, isStructure, replacing, statementsOf } from './statements.ts'

const SCHEMA = fileURLToPath(new URL('.', import.meta.url))

/** A transaction: of the embedded database, or a connection to another one. */
export interface Transaction {
  exec(sql: string): Promise<unknown>
  query<Row>(sql: string, values?: unknown[]): Promise<{ rows: Row[] }>
}

/** `hosted`: Supabase brings roles, accounts and stored files itself. */
export type Home = 'local' | 'hosted'

/** A change of structure that is applied once. The tables themselves are the first. */
export interface Change {
  version: string
  name: string
  statements: string[]
  /** As some databases have it, from before it was mended. What it left behind is put right by a later change. */
  former?: string[]
}

/** As Supabase's tool records it; a change that somebody only marked as applied has no statements. */
type Recorded = Omit<Change, 'statements'> & { statements: string[] | null }

/** What the person who starts or deploys reads. */
export class NotApplied extends Error {}

/** A folder without files is not kept, as that of the changes before the first one. */
const sqlIn = (folder: string) =>
  (existsSync(join(SCHEMA, folder)) ? readdirSync(join(SCHEMA, folder)) : [])
    .filter((name) => name.endsWith('.sql'))
    .sort()
    .map((name) => `${folder}/${name}`)

const read = (file: string) => readFileSync(join(SCHEMA, file), 'utf8')

export const schemaFiles = () =>
  [
    'others.sql',
    'clear.sql',
    'rights.sql',
    ...['local', 'hosted', 'tables', 'changes', 'procedures'].flatMap(sqlIn),
  ].map((file) => join(SCHEMA, file))

export function numberedChanges(): Change[] {
  const changes = sqlIn('changes').map((file) => {
    const [, version, name] = /\/(\d{3})-(.+)\.sql$/.exec(file) ?? []
    if (!version || !name) throw new NotApplied(`backend/schema/${file} has no number like 002-.`)
    const former = file.replace('/', '/former/')
    return {
      version,
      name,
      statements: statementsOf(read(file)),
      former: existsSync(join(SCHEMA, former)) ? statementsOf(read(former)) : undefined,
    }
  })
  const twice = changes.find(({ version }, index) => version === (changes[index - 1]?.version ?? '001'))
  if (twice) throw new NotApplied(`There are two changes with the number ${twice.version}.`)
  return changes
}

async function run(db: Transaction, source: string, statements: string[]): Promise<void> {
  try {
    if (statements.length) await db.exec(`${statements.join(';\n')};`)
  } catch (error) {
    throw new NotApplied(`backend/schema/${source}: ${error instanceof Error ? error.message : error}`, {
      cause: error,
    })
  }
}

/** Where Supabase's own tool keeps what it applied, so that either can go on. */
const RECORD = `
  create schema if not exists supabase_migrations;
  create table if not exists supabase_migrations.schema_migrations (version text primary key);
  alter table supabase_migrations.schema_migrations
    add column if not exists statements text[], add column if not exists name text;`

const record = (db: Transaction, { version, name, statements }: Change) =>
  db.query('insert into supabase_migrations.schema_migrations (version, name, statements) values ($1, $2, $3)', [
    version,
    name,
    statements,
  ])

/** All that it takes to make tables, for Supabase's tool may do so elsewhere. Some routines name tables of later files. */
const makingTables = (file: string) => [
  'set check_function_bodies = off',
  ...statementsOf(read(file)).filter(isForTables),
  'reset check_function_bodies',
]

const tablesAsMade = (): Change => ({
  version: '001',
  name: 'tables',
  statements: sqlIn('tables').flatMap(makingTables),
})

/** Those in "public", by name. */
const tablesOf = (changes: Change[]) =>
  changes
    .flatMap(({ statements }) => statements)
    .flatMap((statement) => /^create table (?:if not exists )?(public\.\w+)/i.exec(statement)?.[1] ?? [])

/** Blanks and comments may change, and Supabase's tool records the text in pieces of its own. */
const textOf = (statements: string[], counts = (_: string) => true) =>
  statementsOf(statements.join(';\n')).filter(counts).join(';').replace(/\s+/g, ' ')

/** For questions that were sent together. After one that fails the database refuses the rest, so that the first one tells why. */
async function allOf(sent: Promise<unknown>[]): Promise<void> {
  const failed = (await Promise.allSettled(sent)).find(({ status }) => status === 'rejected')
  if (failed?.status === 'rejected') throw failed.reason
}

const makeTables = (db: Transaction) => allOf(sqlIn('tables').map((file) => run(db, file, makingTables(file))))

/** The first change alone: what databases had from before changes were recorded. */
export async function makeFirstTables(db: Transaction): Promise<void> {
  await run(db, 'local/first.sql', [read('local/first.sql')])
  await makeTables(db)
}

/** For tables from before changes were recorded, when they are the same as those of the first change. */
export async function recordTables(db: Transaction): Promise<void> {
  await db.exec(RECORD)
  await record(db, tablesAsMade())
}

async function isTrue(db: Transaction, condition: string): Promise<boolean> {
  const { rows } = await db.query<{ answer: boolean }>(`select ${condition} as answer`)
  return rows[0]?.answer === true
}

/** What was applied to a database has to be what these files say, and nothing more. */
function refuseOther(applied: Recorded[], first: Change, changes: Change[]): void {
  const differs = ({ version, statements, former }: Change, counts?: (statement: string) => boolean) => {
    const recorded = applied.find((row) => row.version === version)?.statements
    const known = former ? [statements, former] : [statements]
    return recorded && !known.some((text) => textOf(recorded, counts) === textOf(text, counts))
  }
  if (differs(first, isStructure))
    throw new NotApplied(
      'The tables in backend/schema/tables/ are not those that this database was made with. What changes them belongs in a numbered file in backend/schema/changes/.',
    )
  const newer = applied.find(
    ({ version, name }) =>
      name && /^\d{3}$/.test(version) && ![first, ...changes].some((change) => change.version === version),
  )
  if (newer)
    throw new NotApplied(`This database already has the change ${newer.version}-${newer.name} of a newer version.`)
  const changed = changes.find((change) => differs(change))
  if (changed)
    throw new NotApplied(
      `This database has another change ${changed.version} than backend/schema/changes/${changed.version}-${changed.name}.sql. What was applied stays as it is; what is new belongs in a file with the next number.`,
    )
}

/**
 * Puts this version's schema in place, in the caller's transaction. Changes of structure that the database does not
 * have yet are applied and recorded; row rules, views, procedures and rights are made anew. Answers what was applied.
 *
 * `alone` keeps everybody else out. Nothing is awaited from then on but the whole: over a connection that sends ahead,
 * people wait for one answer and not for sixty.
 */
export async function applySchema(
  db: Transaction,
  home: Home,
  changes: Change[] = numberedChanges(),
  alone: () => Promise<void> = async () => {},
): Promise<string[]> {
  const recordStands = `exists (select from information_schema.columns
    where table_schema = 'supabase_migrations' and table_name = 'schema_migrations' and column_name = 'name')`
  if (!(await isTrue(db, recordStands))) await db.exec(RECORD)
  const { rows } = await db.query<Recorded>('select * from supabase_migrations.schema_migrations')
  const known = new Map(rows.map((row) => [row.version, row]))

  const first = tablesAsMade()
  const recorded = known.get(first.version)
  const missing = changes.filter(({ version }) => !known.has(version))
  if (recorded) refuseOther([...known.values()], first, changes)
  else if (await isTrue(db, `to_regclass('public.business_settings') is not null`))
    throw new NotApplied('This database has tables of which nobody recorded how they were made.')

  const runFile = (file: string) => run(db, file, [read(file)])
  const made = [...(recorded ? [] : [first]), ...missing]
  await alone()
  await allOf([
    db.query(`select set_config('tovrena.tables', $1, true)`, [tablesOf([first, ...changes]).join()]),
    runFile(`${home}/first.sql`),
    runFile('others.sql'),
    ...(recorded ? [] : [makeTables(db), record(db, first)]),
    runFile('clear.sql'),
    ...missing.flatMap((change) => [
      run(db, `changes/${change.version}-${change.name}.sql`, change.statements),
      record(db, change),
    ]),
    ...[...sqlIn('tables'), ...sqlIn('procedures')].map((file) =>
      run(
        db,
        file,
        statementsOf(read(file))
          .filter((statement) => !isStructure(statement))
          .map(replacing),
      ),
    ),
    runFile('rights.sql'),
    ...(home === 'hosted' ? [runFile('hosted/last.sql')] : []),
  ])
  return made.map(({ version, name }) => `${version}-${name}`)
}
