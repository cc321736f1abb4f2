/*
 * Deploys the schema to real Postgres servers and checks what that does to the database, to people
 * working in it and to their rights. Most tests share one project that is deployed once at the
 * start, and they build on each other: there is no business until one test adds it, and a
 * migration row made by hand stays for those after it. The tests of a later version come last,
 * because they leave a change 900 behind with which a plain deployment is refused. Tests that cut
 * connections or replay changes make a project of their own.
 */
import { createHash, randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import pg from 'pg'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { addBusiness, deploy, hasBusiness } from './hosted.ts'
import { as } from './identity.ts'
import { fromFarAway } from './real-postgres/far.ts'
import { emptyProject, type Project } from './real-postgres/project.ts'
import { type Change, numberedChanges } from './schema/apply.ts'
import { EVERYTHING_MADE } from './schema/everything-made.ts'
import { isStructure } from './schema/statements.ts'

let project: Project
beforeAll(async () => {
  project = await emptyProject()
  expect(await deploy(project.address)).toContain('001-tables')
})
afterAll(() => project.close())

const rows = async (sql: string) => (await project.pool.query(sql)).rows

const schema = () => rows(EVERYTHING_MADE.hosted)

/** Of what is recorded, without blanks: databases that were made with anything else refuse to start. */
test.each([
  ['001', '362e283892c2752a'],
  ['002', '7ff5464206fb3007'],
  ['003', '659088ebe141bf30'],
])('the change %s is still the one that databases have', async (version, fingerprint) => {
  // Takes the statements as the database recorded them, not as the source has them now. Only those
  // of structure count, and a line break in place of a blank makes no difference, but a changed
  // word does.
  const [change] = await rows(
    `select statements from supabase_migrations.schema_migrations where version = '${version}'`,
  )
  const structure = change.statements.filter(isStructure).join(';').replace(/\s+/g, ' ')
  expect(createHash('sha256').update(structure).digest('hex').slice(0, 16)).toBe(fingerprint)
})

test('a second run changes nothing, and two at once are one', async () => {
  const before = await schema()
  // Without this, two empty lists would pass as equal below.
  expect(before.length).toBeGreaterThan(1000)
  // An empty list means that no change was missing. The advisory lock in `deploy` makes one of the
  // two wait for the other.
  expect(await Promise.all([deploy(project.address), deploy(project.address)])).toEqual([[], []])
  expect(await schema()).toEqual(before)
})

test.each([
  ['', 0],
  [' of a deployment from far away', 100],
])('people go on working meanwhile%s', async (_, delayMs) => {
  const far = await fromFarAway(project.address, delayMs)
  // Errors are collected instead of thrown, so that a worker goes on after one and the test can
  // show them together.
  const failed: unknown[] = []
  let longestMs = 0
  let deploying = true
  // Two at a time in either order, as requests read them: whoever takes them one by one gets in between.
  const work = async (...tables: string[]) => {
    // Measures a whole transaction, with its pause of 5 ms after each table, so waiting for any of
    // its tables counts.
    while (deploying) {
      const start = performance.now()
      await project.db
        .transaction(async (tx) => {
          for (const table of tables) {
            await tx.query(`select from ${table}`)
            await wait(5)
          }
        })
        .catch((error) => failed.push(error))
      longestMs = Math.max(longestMs, performance.now() - start)
    }
  }
  // The first two read the same tables in opposite order. The third ends with employees, one of
  // the two tables that `holdTables` puts last in its lock.
  const people = [work('jobs', 'customers'), work('customers', 'jobs'), work('payments', 'jobs', 'employees')]
  // The flag falls even when the deployment fails; otherwise the workers would loop on after the
  // test.
  await deploy(far.address).finally(() => {
    deploying = false
    far.close()
  })
  // Lets the last transactions finish first, so that their errors and times count too.
  await Promise.all(people)
  expect(failed).toEqual([])
  // Requests are broken off after 8 s. A question for each file would take 12 s from there.
  expect(longestMs).toBeLessThan(5000)
})

test('nobody waits long for a deployment whose network died, wherever it was', async () => {
  const server = await emptyProject()
  await deploy(server.address)
  // Changes nothing any more and only serves to count the bytes that a deployment sends. Its last
  // two messages take 17 of them: 12 for the commit with its type, length and closing zero, and 5
  // for the goodbye.
  const whole = await fromFarAway(server.address, 0)
  await deploy(whole.address)
  whole.close()
  // All but its last words, which keep what was done and take leave.
  const bytes = whole.passed() - 'Q----commit-X----'.length

  /** How long people wait at most, until the database has given up on the deployment. */
  async function longestWait(database: string, until: number): Promise<number> {
    const address = new URL(server.address)
    address.pathname = database
    // Goes straight to the server, so that the cut doesn't hit the one who measures.
    const people = new pg.Client({ connectionString: address.href.replace('postgres@', 'supabase_admin@') })
    await people.connect()
    const broken = await fromFarAway(address.href, 0, until)
    // Caught at once, because the loop below runs long before anybody awaits it. A deployment that
    // went through would answer a list and fail the comparison with "broken".
    const deployed = deploy(broken.address).catch(() => 'broken')
    let longestMs = 0
    // A query that meets the held tables blocks until they are free, and so shows up as one long
    // time. Before the cut is reached, a missing session doesn't end the loop: the deployment may
    // not have connected yet.
    for (let isThere = true; isThere; await wait(20)) {
      const start = performance.now()
      await people.query('select from public.jobs')
      longestMs = Math.max(longestMs, performance.now() - start)
      const sessions = `select from pg_stat_activity where application_name = 'tovrena deploy' and datname = $1`
      isThere = broken.passed() < until || (await people.query(sessions, [database])).rowCount !== 0
    }
    await people.end()
    broken.close()
    expect(await deployed).toBe('broken')
    return longestMs
  }
  try {
    // Ten cuts at even distances: 5003 bytes give 500, 1001, 1501 and so on up to 5003, which lies
    // right before the commit.
    const places = Array.from({ length: 10 }, (_, index) => Math.round((bytes * (index + 1)) / 10))
    // Each cut gets its own copy of the deployed database, so that they can run at the same time
    // without waiting for each other's locks.
    for (const until of places) await server.pool.query(`create database cut_${until} template business owner postgres`)
    const waits = await Promise.all(places.map((until) => longestWait(`cut_${until}`, until)))
    // Else none was cut while it held the tables.
    expect(Math.max(...waits)).toBeGreaterThan(4000)
    // The database ends a silent transaction after 5 s (`SILENCE_MS`), so this leaves as much
    // again for everything around it.
    expect(Math.max(...waits)).toBeLessThan(10_000)
  } finally {
    await server.close()
  }
})

test('the first business opens to its Owner, on its own clock', async () => {
  // Holds only as long as no earlier test adds a business to the shared project.
  expect(await hasBusiness(project.address)).toBe(false)
  const owner = { name: 'Zoë van Dyk', email: 'Zoe@example.com' }
  const business = { name: "Zoë's Shine & Co.", timeZone: 'America/Denver' }
  // The name in addresses loses its accent, the apostrophe becomes a hyphen, "&" becomes "and" and
  // the final dot goes.
  expect(await addBusiness(project.address, business, owner)).toBe('zoe-s-shine-and-co')
  expect(await hasBusiness(project.address)).toBe(true)
  // The Owner was saved with a capital letter in the email and signs in without it, under a user
  // id that the database has never seen. So the business is found by email, whatever its case.
  const person = { role: 'authenticated', userId: randomUUID(), email: 'zoe@example.com' } as const
  const seen = await as(project.db, person, (tx) =>
    tx.query('select b.*, app.is_owner(), app.tz(business_id) from my_businesses() b'),
  )
  expect(seen.rows).toMatchObject([
    { business_id: 'zoe-s-shine-and-co', role: 'Owner', is_owner: true, tz: 'America/Denver' },
  ])
})

test('what others keep next to it stays as they made it', async () => {
  const owner = new pg.Client(project.address)
  await owner.connect()
  try {
    // These hang on the schema's own objects: a policy on `app.is_owner`, a view on a view, a
    // trigger on jobs. A deployment that dropped and remade those would fail or take these along.
    await owner.query(`
      create table public.notes (body text);
      alter table public.notes enable row level security;
      create policy own on public.notes to authenticated using (app.is_owner());
      grant select on public.notes to anon;
      create view public.names as select name from public.business_settings_public;
      create function public.hook() returns trigger language plpgsql as 'begin return new; end';
      create trigger hook after insert on public.jobs for each row execute function public.hook();
      insert into supabase_migrations.schema_migrations (version, name) values ('20261225080000', 'notes')`)
    const before = await schema()
    expect(await deploy(project.address)).toEqual([])
    expect(await schema()).toEqual(before)
  } finally {
    // The cascade takes the trigger on jobs along. The row in the list of migrations stays, and
    // later tests run with it.
    await owner.query('drop table public.notes; drop view public.names; drop function public.hook cascade')
    await owner.end()
  }
})

test.each([
  ['somebody else named stay', 'add table public.jobs', 1],
  [
    'an earlier version named leave',
    'drop table public.jobs, public.bookings; alter publication supabase_realtime add table public.jobs, public.bookings',
    0,
  ],
])('in the live publication, jobs that %s', async (_, named, left) => {
  // Without its row, change 018 counts as missing and is applied again. The cases depend on their
  // order: the second can only drop jobs from the publication because the first left it there.
  await rows(`alter publication supabase_realtime ${named};
    delete from supabase_migrations.schema_migrations where version = '018'`)
  expect(await deploy(project.address)).toEqual(['018-jobs-not-live'])
  expect(await rows(`select from pg_publication_tables where tablename = 'jobs'`)).toHaveLength(left)
})

/**
 * Version 900 comes after the numbered ones. Together with the name it makes "900-slogan", as
 * `deploy` answers it.
 */
const change = (name: string, ...statements: string[]): Change => ({ version: '900', name, statements })
const withLater = (later: Change) => [...numberedChanges(), later]
/**
 * Nothing in it switches row rules on, yet both tests that use it expect them on after a
 * deployment.
 */
const SLOGANS =
  'create table public.slogans (id uuid primary key, business_id text references public.business_settings)'

test('the service’s own tool can make the same tables elsewhere, closed to everybody', async () => {
  // Three digits keep out the row with the long version that an earlier test added by hand. The
  // order matters, since the changes are replayed one after another.
  const own = (await rows(
    `select * from supabase_migrations.schema_migrations where version ~ '^[0-9]{3}$' order by version`,
  )) as Change[]
  const elsewhere = await emptyProject()
  const owner = new pg.Client(elsewhere.address)
  // Plays the other tool: runs the recorded statements one by one and then notes the change in the
  // form in which `deploy` looks for it.
  const apply = async ({ version, name, statements }: Change) => {
    for (const statement of statements) await owner.query(statement)
    await owner.query('insert into supabase_migrations.schema_migrations values ($1, $2, $3)', [
      version,
      name,
      statements,
    ])
  }
  const names = async (condition: string) =>
    (
      await owner.query(`select relname as name from pg_class where relnamespace = 'public'::regnamespace and
      relkind = 'r' and ${condition}`)
    ).rows.map(({ name }) => name)
  try {
    await owner.connect()
    // Nothing was deployed here yet, so the list of migrations has to be made first.
    await owner.query(`create schema supabase_migrations;
      create table supabase_migrations.schema_migrations (version text primary key, name text, statements text[])`)
    for (const made of own) await apply(made)
    expect(await names(`has_table_privilege('anon', oid, 'select')`)).toEqual([])

    // A stranger's table without row rules. The last check expects it to be the only one, so a
    // deployment leaves it as it is.
    await owner.query('create table public.notes ()')
    expect(await deploy(elsewhere.address)).toEqual([])
    const slogans = change('slogans', SLOGANS)
    await apply(slogans)
    // The change is already noted with the same statements, so nothing is missing, but the new
    // table has its row rules afterwards.
    expect(await deploy(elsewhere.address, withLater(slogans))).toEqual([])
    expect(await names('not relrowsecurity')).toEqual(['notes'])
  } finally {
    await owner.end()
    await elsewhere.close()
  }
})

describe('rights', () => {
  // Lists the objects on which a role has a right. `rights` is everything after "from", with ROLE
  // where the quoted name of the role goes.
  const may = (role: string, object: string, rights: string) =>
    rows(`select ${object}::text as name from ${rights.replaceAll('ROLE', `'${role}'`)} order by 1`)

  test('of the public key are reading only', async () => {
    // With several rights in one text, Postgres answers yes if the role has any of them. An empty
    // list therefore rules out each one.
    const writable = `pg_class where relnamespace in ('public'::regnamespace, 'app'::regnamespace)
      and relkind in ('r', 'v') and has_table_privilege(ROLE, oid, 'insert, update, delete, truncate, references, trigger')`
    expect(await may('anon', 'oid::regclass', writable)).toEqual([])
    const callable = `pg_proc where pronamespace = 'public'::regnamespace and has_function_privilege(ROLE, oid, 'execute')`
    expect(await may('anon', 'oid::regprocedure', callable)).toEqual([])
    // Shows that the query does find functions, so that the empty list for the public key means
    // something.
    expect((await may('authenticated', 'oid::regprocedure', callable)).length).toBeGreaterThan(40)
  })

  test('on views are given by name, because a view passes the row rules', async () => {
    const views = `pg_class where relnamespace = 'public'::regnamespace and relkind = 'v'
      and has_table_privilege(ROLE, oid, 'insert, update, delete, truncate')`
    expect(await may('authenticated', 'oid::regclass', views)).toEqual([])
    // Where no row rules apply, a right to read would show the rows of every business, so even
    // reading must not be granted.
    const unruled = `pg_class where relnamespace = 'public'::regnamespace and relkind = 'r' and not relrowsecurity
      and has_table_privilege(ROLE, oid, 'select')`
    expect(await may('authenticated', 'oid::regclass', unruled)).toEqual([])
  })

  test('begin with nothing for what is made by hand later', async () => {
    const owner = await project.pool.connect()
    try {
      // Needs one connection throughout: the table is not committed, and the roles last only until
      // the rollback. 42501 is Postgres's code for a missing right.
      await owner.query('begin; set local role postgres; create table public.later (); set local role authenticated')
      await expect(owner.query('select from public.later')).rejects.toMatchObject({ code: '42501' })
    } finally {
      await owner.query('rollback')
      owner.release()
    }
  })
})

describe('a later version', () => {
  // Reads through the view, with whatever columns it has by then, so a new column appears only if
  // the view has it too.
  const columns = () =>
    rows(`select b.* from public.business_settings_public b where business_id = 'alpha'`).then(([row]) => row)

  test('that fails on the way changes nothing', async () => {
    const before = await schema()
    // The first statement works and the second names a table that doesn't exist. The schema stays
    // the same only if the first is undone as well.
    const broken = change('broken', 'alter table public.jobs add half text', 'alter table public.nowhere add x text')
    await expect(deploy(project.address, withLater(broken))).rejects.toThrow('900-broken.sql')
    expect(await schema()).toEqual(before)
  })

  test('keeps the rows, is applied once, and an older one does not go over it', async () => {
    await rows(`insert into public.business_settings (business_id, name) values ('alpha', 'Alpha')`)
    // The update copies the name once. A second run would turn the "Shine" that is set by hand
    // below back into "Alpha".
    const slogan = change(
      'slogan',
      'alter table public.business_settings add slogan text',
      'update public.business_settings set slogan = name',
      SLOGANS,
    )
    expect(await deploy(project.address, withLater(slogan))).toEqual(['900-slogan'])
    expect(await columns()).toMatchObject({ name: 'Alpha', slogan: 'Alpha' })
    expect(await rows(`select relrowsecurity from pg_class where relname = 'slogans'`)).toEqual([
      { relrowsecurity: true },
    ])
    await rows(`update public.business_settings set slogan = 'Shine'`)
    expect(await deploy(project.address, withLater(slogan))).toEqual([])
    expect(await columns()).toMatchObject({ slogan: 'Shine' })
    // A plain deployment knows only the numbered changes, finds 900 recorded and refuses.
    await expect(deploy(project.address)).rejects.toThrow('900-slogan of a newer version')
    // Same version and name but other statements, so it can't pass for the change that was
    // applied.
    const changed = change('slogan', 'alter table public.business_settings add motto text')
    await expect(deploy(project.address, withLater(changed))).rejects.toThrow('another change 900')
  })
})
