/*
 * Runs SQL under different identities against one database that holds two businesses, alpha and
 * beta, and checks which rows each identity reaches and which values the database keeps. `ask` and
 * `write` go through `as`, which gives them a transaction for that identity, while `stored` and
 * direct calls on `db` prepare rows and show what was really kept. A refusal takes one of two
 * forms: the statement succeeds but reaches no row, or it fails with a code or message. The rows
 * are never reset, so the order of the tests matters: later ones count on jobs, payments and
 * statuses that earlier ones left behind.
 */
import { randomUUID } from 'node:crypto'
import type { PGlite } from '@electric-sql/pglite'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { COLLECT_METHODS, HAND_METHODS } from '../../src/shared/rules/money/payment-methods.ts'
import { DEFAULTS, OWNER, ROLES, type RoleGroups } from '../../src/shared/rules/settings/permissions.ts'
import { openDatabase } from '../database.ts'
import { as, type Identity, SERVICE } from '../identity.ts'
import { EVERYTHING_MADE } from './everything-made.ts'

let db: PGlite

/**
 * Leaving out `business` stands for a request without the header. The address is always lower
 * case, while the Technician's row below has capitals, so each test with `tech` also needs the
 * match to ignore case.
 */
const person = (name: string, business?: string): Identity => ({
  role: 'authenticated',
  email: `${name}@example.com`,
  business,
})
const owner = person('owner', 'alpha')
const manager = person('manager', 'alpha')
const tech = person('tech', 'alpha')
const stranger = person('beta.tech', 'beta')

type Rows = Record<string, unknown>[]

/**
 * Gives back the rows of the statement, so it also serves inserts with `returning`. An empty list
 * from such an insert means that nothing was written.
 */
const ask = (who: Identity, sql: string, values: unknown[] = []) =>
  as(db, who, async (tx) => (await tx.query<Rows[number]>(sql, values)).rows)

/** How many rows a write reached. */
const write = (who: Identity, sql: string) => as(db, who, async (tx) => (await tx.query(sql)).affectedRows)

/** Looks past every rule. */
const stored = async (sql: string) => (await db.query<Rows[number]>(sql)).rows[0]

beforeAll(async () => {
  db = await openDatabase()
  // The counts in later tests rest on these rows. Alpha has two customers and two jobs, Ann's
  // assigned to the Technician and Bob's to nobody, and each job has one item, payment and
  // invoice. Time entries exist for the four active people of alpha only, not for the deactivated
  // manager.
  await db.exec(`
    insert into business_settings (business_id, name) values ('alpha', 'Alpha'), ('beta', 'Beta');
    insert into employees (business_id, email, role) values
      ('alpha', 'owner@example.com', 'Owner'), ('alpha', 'manager@example.com', 'Manager'),
      ('alpha', 'Tech@Example.com', 'Technician'), ('alpha', 'intern@example.com', 'Intern'),
      ('beta', 'beta.owner@example.com', 'Owner'), ('beta', 'beta.tech@example.com', 'Technician');
    insert into employees (business_id, email, role, is_active) values ('alpha', 'former@example.com', 'Manager', false);
    insert into app.business_secrets (business_id, square_access_token) values ('alpha', 'secret-token');
    insert into customers (business_id, full_name) values ('alpha', 'Ann'), ('alpha', 'Bob');
    insert into vehicles (business_id, customer_id, make) select 'alpha', id, 'Ford' from customers;
    insert into jobs (business_id, title, customer_id, assigned_to, subtotal)
      select 'alpha', 'mine', (select id from customers where full_name = 'Ann'), id, 100
      from employees where email = 'Tech@Example.com';
    insert into jobs (business_id, title, customer_id, subtotal)
      select 'alpha', 'other', id, 50 from customers where full_name = 'Bob';
    insert into job_items (business_id, job_id, kind, name, unit_price) select 'alpha', id, 'service', title, 10 from jobs;
    insert into payments (business_id, job_id, amount, payment_method) select 'alpha', id, 5, 'Cash' from jobs;
    insert into invoices (business_id, job_id, status) select 'alpha', id, 'Sent' from jobs;
    insert into sms_messages (business_id, customer_id, phone, direction, status)
      select 'alpha', id, '+15125550100', 'inbound', 'received' from customers;
    insert into time_entries (business_id, employee_id, clock_in, hourly_rate)
      select 'alpha', id, now(), 30 from employees where business_id = 'alpha' and is_active;
  `)
})
afterAll(() => db.close())

describe('another business', () => {
  test('reads and changes nothing, whatever the table', async () => {
    // The names come from the catalogue, so a new table is tested without being listed here. Each
    // one needs a `business_id` column, or the query in the loop fails.
    const { rows: tables } = await db.query<{ name: string }>(
      `select relname as name from pg_class where relnamespace = 'public'::regnamespace and relkind = 'r'`,
    )
    // Without this, a catalogue query that finds nothing would skip the loop and pass.
    expect(tables.length).toBeGreaterThan(40)
    for (const { name } of tables) {
      const found = await ask(stranger, `select business_id from ${name} where business_id = 'alpha'`)
      expect(found, name).toEqual([])
    }
    for (const set of [`jobs set status = 'Cancelled'`, `customers set full_name = 'x'`, `payments set amount = 1`]) {
      // Row rules hide the rows from the update, so it ends without an error and reaches 0 of
      // them.
      expect(await write(stranger, `update ${set} where business_id = 'alpha'`), set).toBe(0)
    }
    // Beta has no vehicles of its own, so any number above 0 would be alpha's.
    expect(await write(stranger, `delete from vehicles`)).toBe(0)
  })

  test('nor the own one is opened by a token whose session has ended', async () => {
    // A random id belongs to no stored session. Everything else is the real owner, so the refusal
    // can only come from the session, with a business named as well as without.
    const ended = { ...owner, sessionId: randomUUID() }
    for (const who of [ended, { ...ended, business: undefined }])
      await expect(ask(who, 'select id from employees')).rejects.toMatchObject({ code: 'PT401' })
  })

  test('is not opened by its header, nor by a deactivated account', async () => {
    // The three cases are an Owner of beta who names alpha, a Technician of alpha who names beta,
    // and a deactivated account that names the business it belonged to.
    for (const who of [person('beta.owner', 'alpha'), person('tech', 'beta'), person('former', 'alpha')]) {
      expect(await ask(who, 'select id from jobs'), who.email).toEqual([])
      expect(await ask(who, 'select id from employees'), who.email).toEqual([])
    }
  })

  test('cannot be written into through a foreign key or a named business', async () => {
    const boss = person('beta.owner', 'beta')
    // Read past the rules, because somebody from beta could not find this id.
    const job = (await stored(`select id from jobs where title = 'mine'`))!.id
    // The job exists, so a key on its id alone would accept the payment. Code 23503, a foreign key
    // violation, shows that the business counts too.
    await expect(
      ask(boss, `insert into payments (job_id, amount, payment_method) values ($1, 900, 'Cash')`, [job]),
    ).rejects.toMatchObject({ code: '23503' })
    // 42501 is what PostgreSQL reports when a new row breaks a row rule, as well as for a missing
    // grant.
    await expect(
      ask(boss, `insert into customers (business_id, full_name) values ('alpha', 'x')`),
    ).rejects.toMatchObject({ code: '42501' })
  })
})

describe('without a header', () => {
  test('a person finds the places they work at, and is in their only business', async () => {
    expect(
      await ask(person('tech'), `select business_id, role from employees where email ilike 'tech@example.com'`),
    ).toEqual([{ business_id: 'alpha', role: 'Technician' }])
    expect(await ask(person('tech'), 'select title from jobs')).toEqual([{ title: 'mine' }])
  })

  test('an address with wildcards finds nobody else', async () => {
    // The pattern matches every address, so only the row rules keep the list empty.
    expect(await ask(person('nobody'), `select id from employees where email ilike '%'`)).toEqual([])
  })
})

test('live changes come from every business of a person, each with the rights there, and requests see one', async () => {
  // One person is a Technician at alpha and a Manager at beta. The former manager stays
  // deactivated at alpha but is now an active Owner at beta, so the same address has different
  // rights in each place.
  await db.exec(`
    insert into employees (business_id, email, role, is_active) values ('alpha', 'twice@example.com', 'Technician', true),
      ('beta', 'twice@example.com', 'Manager', true), ('beta', 'former@example.com', 'Owner', true);
    insert into bookings (business_id, full_name) values ('alpha', 'At alpha'), ('beta', 'At beta')`)
  const places = async (who: Identity, table: string) =>
    (await ask(who, `select distinct business_id as at from ${table} order by at`)).map(({ at }) => at)
  const live = (name: string): Identity => ({ ...person(name), isLive: true })
  // Each line holds an identity, the businesses whose changes it sees and the businesses whose
  // bookings it sees. At alpha the person with two jobs is a Technician, who hears of changes but
  // gets no bookings. The same person, neither live nor with a business named, sees nothing, since
  // there are two to choose from.
  for (const [who, changes, bookings] of [
    [live('twice'), ['alpha', 'beta'], ['beta']],
    [live('former'), ['beta'], ['beta']],
    [live('owner'), ['alpha'], ['alpha']],
    [live('nobody'), [], []],
    [{ ...live('twice'), sessionId: randomUUID() }, [], []],
    [person('twice', 'alpha'), ['alpha'], []],
    [person('twice', 'beta'), ['beta'], ['beta']],
    [person('former', 'alpha'), [], []],
    [person('twice'), [], []],
  ] as const) {
    expect(await places(who, 'changed_records'), JSON.stringify(who)).toEqual(changes)
    expect(await places(who, 'bookings'), JSON.stringify(who)).toEqual(bookings)
  }
  // Only what is told live reaches past the open business.
  expect(await ask(live('twice'), 'select id from jobs')).toEqual([])
})

describe('the public key', () => {
  test('reads settings without secrets, and no table of the business', async () => {
    // Selecting every column means that one added to the view later is checked below as well.
    const [settings] = await ask({ role: 'anon' }, `select * from business_settings_public where business_id = 'alpha'`)
    expect(settings).toMatchObject({ name: 'Alpha' })
    expect(JSON.stringify(settings)).not.toContain('secret-token')
    // The line above looks for one known value, this one for telling column names, which also
    // catches a secret column that is still empty.
    expect(Object.keys(settings!).filter((column) => /token|secret|api_key|password/.test(column))).toEqual([])
    // Naming a business doesn't help a request that nobody has signed in to.
    expect(await ask({ role: 'anon', business: 'alpha' }, 'select id from customers')).toEqual([])
    for (const role of ['anon', 'authenticated'] as const) {
      // The address is the Owner's in both rounds, so the refusal doesn't depend on who asks: the
      // view is for reading only.
      await expect(ask({ ...owner, role }, `update business_settings_public set name = 'x'`)).rejects.toMatchObject({
        code: '42501',
      })
    }
  })

  test('sees active services outside hidden categories', async () => {
    // Of the four services only `full` may show. `fleet` is hidden through its category id, `old`
    // is inactive, and the last one has no category id but carries the slug of the hidden category
    // as text, which must hide it too.
    await db.exec(`
      insert into service_categories (business_id, name, slug, visibility)
        values ('beta', 'Fleet', 'fleet', 'hidden'), ('beta', 'Full', 'full', 'public');
      insert into business_services (business_id, category, package, category_id)
        select 'beta', slug, slug, id from service_categories;
      insert into business_services (business_id, category, package, is_active)
        values ('beta', 'full', 'old', false), ('beta', 'fleet', 'named by its slug', true)`)
    expect(await ask({ role: 'anon' }, 'select package from business_services')).toEqual([{ package: 'full' }])
  })
})

test('nobody reads or writes the server-only tables', async () => {
  // Takes the tables in these schemas that have no row security. Nothing filters their rows, so
  // missing grants have to keep clients out.
  const { rows: tables } = await db.query<{ name: string }>(
    `select oid::regclass::text as name from pg_class
     where relnamespace in ('app'::regnamespace, 'auth'::regnamespace, 'storage'::regnamespace) and relkind = 'r'
       and not relrowsecurity`,
  )
  expect(tables.length).toBeGreaterThan(8)
  for (const { name } of tables) {
    for (const role of ['anon', 'authenticated'] as const) {
      await expect(ask({ ...owner, role }, `select * from ${name}`), name).rejects.toMatchObject({ code: '42501' })
      // Reading and deleting are granted separately, so a refused select says nothing about a
      // delete.
      await expect(ask({ ...owner, role }, `delete from ${name}`), name).rejects.toMatchObject({ code: '42501' })
    }
  }
})

describe('business settings', () => {
  test('are the Owner’s, except what only the server writes', async () => {
    expect(await write(manager, `update business_settings set name = 'x'`)).toBe(0)
    // The update counts as done although most of its columns are not the Owner's to set. Those are
    // put back without an error, and only the name is kept.
    expect(
      await write(
        owner,
        `update business_settings set name = 'Alpha Two', status = 'rejected', square_enabled = true,
        past_due_prefs = '{"enabled": true}', business_id = 'gamma'`,
      ),
    ).toBe(1)
    // Finding the row under alpha also shows that the attempt to change `business_id` to gamma had
    // no effect.
    expect(
      await stored(`select name, status, square_enabled, past_due_prefs from business_settings
      where business_id = 'alpha'`),
    ).toEqual({
      name: 'Alpha Two',
      status: 'approved',
      square_enabled: false,
      past_due_prefs: null,
    })
  })
})

// The first value is JSON text, hence the inner quotes, and 7 is a number instead of a string.
// PostgreSQL itself accepts XYZ5 as a zone in POSIX notation, so trying out whether a zone works
// would not be enough to turn it down.
test.each([
  ['"Pacific/Auckland"', 'Pacific/Auckland'],
  ['"XYZ5"', 'America/New_York'],
  ['"Mars/Base"', 'America/New_York'],
  ['7', 'America/New_York'],
])('time zone %s counts as %s', async (stored, zone) => {
  await db.query(`update business_settings set locale_prefs = $1 where business_id = 'beta'`, [
    `{"timezone": ${stored}}`,
  ])
  // `app.today` must give a date for the unusable zones too, since it would be null or fail if the
  // zone were passed on as stored.
  expect(await ask(stranger, `select app.tz('beta') as zone, app.today('beta') is not null as today`)).toEqual([
    { zone, today: true },
  ])
})

test.each(ROLES)('a %s starts with the same rights here and in the apps', async (role) => {
  const { rights } = (await stored(`select app.default_rights('${role}') as rights`)) as { rights: RoleGroups }
  // Flattens the rights to names such as `jobs.view` and keeps only those that are granted. A
  // right set to false and one left out come out the same, so the two sides may write a refusal
  // differently.
  const granted = (groups: RoleGroups) =>
    Object.entries(groups).flatMap(([group, actions]) =>
      Object.keys(actions).flatMap((action) => (actions[action] ? `${group}.${action}` : [])),
    )
  expect(granted(rights).sort()).toEqual(granted(DEFAULTS[role]).sort())
})

test('row rules and procedures ask for no right that nobody can be given', async () => {
  const { rows } = await db.query<{ thing: string }>(EVERYTHING_MADE.local)
  // Collects each call of `app.can` with its group and action. The optional `::text` is there
  // because PostgreSQL adds such casts when it prints a stored expression.
  const asked = rows.flatMap(({ thing }) => [...thing.matchAll(/app\.can\('(\w+)'(?:::text)?, '(\w+)'/g)])
  // If the calls were written in a form the pattern doesn't match, the list would be empty and the
  // next check would pass for nothing.
  expect(asked.length).toBeGreaterThan(50)
  // A right counts as known once `OWNER` lists it, even as false. What remains is a misspelt or
  // dropped right, which would lock everybody out of the rule that asks for it.
  expect(asked.filter(([, group, action]) => OWNER[group!]?.[action!] === undefined).map(([call]) => call)).toEqual([])
})

describe('jobs', () => {
  test('"assigned only" holds for the job and all that hangs on it', async () => {
    expect(await ask(tech, 'select title from jobs')).toEqual([{ title: 'mine' }])
    expect(await ask(tech, 'select name from job_items')).toEqual([{ name: 'mine' }])
    expect(await ask(tech, 'select full_name from customers')).toEqual([{ full_name: 'Ann' }])
    // Each table has one row for Ann or her job and one for Bob or his. The manager's 2 proves
    // that the second row exists and is merely hidden from the Technician.
    for (const table of ['vehicles', 'payments', 'invoices', 'sms_messages']) {
      expect(await ask(tech, `select id from ${table}`), table).toHaveLength(1)
      expect(await ask(manager, `select id from ${table}`), table).toHaveLength(2)
    }
  })

  test('a Technician moves an own job along and changes nothing else', async () => {
    // There is no condition, so the 1 also shows that the other job was not reached. The total is
    // sent along and ignored instead of refused.
    expect(await write(tech, `update jobs set status = 'In Progress', start_time = now(), total = 1`)).toBe(1)
    // The subtotal is 100, so a total above 1 means that the client's value was not stored.
    expect(await stored(`select status, total > 1 as priced from jobs where title = 'mine'`)).toEqual({
      status: 'In Progress',
      priced: true,
    })
    // Confirmed would be a step back from In Progress, so a Technician's right to set the status
    // covers neither that nor a cancellation.
    for (const change of ['price_override = 1', `status = 'Confirmed'`, `status = 'Cancelled'`]) {
      await expect(write(tech, `update jobs set ${change}`), change).rejects.toThrow('You may not change this job.')
    }
    await expect(write(tech, `insert into jobs (title) values ('x')`)).rejects.toMatchObject({
      code: '42501',
      message: 'You may not do this.',
    })
  })

  test('numbers, tokens and computed amounts are never the client’s', async () => {
    const [job] = await ask(
      manager,
      `insert into jobs (title, job_number, subtotal, balance_due, payment_status, inspection_token)
       values ('new', 900, 80, 0, 'Paid in Full', 'guess') returning id, job_number`,
    )
    // Alpha already has two jobs, so the next number is 3, whatever the client asked for.
    expect(job!.job_number).toBe(3)
    // The total and the balance both follow from the subtotal of 80, although the client sent a
    // balance of 0 and called the job paid. The job is also signed with the employee who made it.
    expect(
      await stored(`select total::float, balance_due::float, payment_status, inspection_token = 'guess' as guessed,
        created_by = (select id from employees where email = 'manager@example.com') as signed
        from jobs where title = 'new'`),
    ).toEqual({ total: 80, balance_due: 80, payment_status: 'Unpaid', guessed: false, signed: true })
  })

  test('rights of the settings count key by key, and an unknown role is a Contractor', async () => {
    const intern = person('intern', 'alpha')
    // The role stored for this person is Intern, which no rule knows, so the rights of a
    // Contractor apply.
    expect(await ask(intern, `select app.role() as role, app.can('payments', 'view') as money`)).toEqual([
      { role: 'Contractor', money: false },
    ])
    // Each key is judged alone. "no" is not a boolean, so the default for viewing jobs stays,
    // while creating them is switched on by its true. For gift cards, creating is lost despite its
    // true, because viewing is off.
    await db.exec(`update business_settings set role_prefs = '{"Contractor": {"misc": {"assigned_only": false},
      "jobs": {"view": "no", "create": true}, "giftcards": {"view": false, "create": true}}}' where business_id = 'alpha'`)
    expect(
      await ask(
        intern,
        `select app.can('jobs', 'view') as jobs, app.can('jobs', 'create') as creates,
        app.can('giftcards', 'create') as cards`,
      ),
    ).toEqual([{ jobs: true, creates: true, cards: false }])
    // No job is assigned to this person, so seeing more than one shows that `assigned_only` was
    // really turned off.
    expect((await ask(intern, 'select id from jobs')).length).toBeGreaterThan(1)
  })
})

describe('people', () => {
  test('only an Owner decides about roles and Owners', async () => {
    const refused = [
      `update employees set role = 'Owner' where email = 'manager@example.com'`,
      `update employees set is_active = false where role = 'Owner'`,
      `update employees set email = 'manager2@example.com' where role = 'Owner'`,
    ]
    for (const sql of refused) await expect(write(manager, sql), sql).rejects.toThrow('You may not do this.')
    // Ordinary details of a Technician are still a Manager's to change, so the refusals above are
    // about roles and Owners, not about the whole table.
    expect(await write(manager, `update employees set phone = '1' where email = 'Tech@Example.com'`)).toBe(1)
    // Even the Owner's delete reaches no row, so people can only be deactivated by clients.
    expect(await write(owner, `delete from employees`)).toBe(0)
  })

  test('the last active Owner stays, also when all are switched off at once', async () => {
    const last = 'A business needs at least one active Owner.'
    await expect(write(owner, `update employees set role = 'Manager' where role = 'Owner'`)).rejects.toThrow(last)
    await write(owner, `insert into employees (email, role) values ('second@example.com', 'Owner')`)
    // Both Owners go in one statement. A check that looked at one row at a time, with the other
    // Owner still counted as active, would let this through.
    await expect(write(owner, `update employees set is_active = false where role = 'Owner'`)).rejects.toThrow()
    // This runs outside any identity, so the rule holds for the server's own writes too.
    await expect(db.exec(`update employees set is_active = false where business_id = 'alpha'`)).rejects.toThrow(last)
    // One Owner remains, so the second may go.
    expect(await write(owner, `update employees set is_active = false where email = 'second@example.com'`)).toBe(1)
  })

  test('a shift’s rate is written but never read directly', async () => {
    // The refusal is about the column: the same table can be read by id below.
    await expect(ask(manager, 'select hourly_rate from time_entries')).rejects.toMatchObject({ code: '42501' })
    // One entry for each of the four active people of alpha.
    expect(await write(manager, `update time_entries set hourly_rate = 31`)).toBe(4)
    expect(await ask(tech, 'select id from time_entries')).toHaveLength(1)
  })
})

describe('money rows', () => {
  test('a Technician takes money for own jobs only, and sees none of the others’', async () => {
    await db.exec(`insert into payment_events (business_id, job_id, event_type)
      select 'alpha', id, 'link_opened' from jobs where title in ('mine', 'other')`)
    expect(await ask(tech, 'select id from payment_events')).toHaveLength(1)
    const jobs = (await db.query<{ id: string; title: string }>('select id, title from jobs')).rows
    // The amount is passed as text so that a value such as NaN can reach the database.
    const take = (title: string, amount: string) =>
      ask(tech, `insert into payments (job_id, amount, payment_method) values ($1, $2, 'Cash')`, [
        jobs.find((job) => job.title === title)!.id,
        amount,
      ])
    await expect(take('other', '5')).rejects.toMatchObject({ code: '42501' })
    // PostgreSQL sorts NaN above every number, so a check for a minimum alone would accept it.
    // Code 23514 means that a check constraint stopped it.
    await expect(take('mine', 'NaN')).rejects.toMatchObject({ code: '23514' })
    await expect(write(manager, `update jobs set service_date = 'infinity'`)).rejects.toMatchObject({ code: '23514' })
    // A negative amount is a valid number, so here the refusal is about the right and carries its
    // message.
    await expect(take('mine', '-5')).rejects.toThrow('You may not do this.')
    // The same call with a plain amount passes, which shows that the refusals above came from the
    // job or the amount.
    await take('mine', '5')
  })

  test('a Technician corrects the amount of a tip and of nothing else', async () => {
    await db.exec(`insert into payments (business_id, job_id, amount, payment_method, payment_type)
      select 'alpha', id, 10.005, 'Tip', 'Tip' from jobs where title = 'mine'`)
    // The Technician's job also has cash payments by now, so reaching 1 row means that they were
    // left alone.
    expect(await write(tech, 'update payments set amount = amount + 1')).toBe(1)
    // Amounts are kept to two decimals: 10.005 is stored as 10.01, and adding 1 gives 11.01.
    expect(await stored(`select amount::float from payments where payment_type = 'Tip'`)).toEqual({ amount: 11.01 })
    await expect(write(tech, `update payments set payment_type = 'Refund'`)).rejects.toThrow('You may not do this.')
  })

  test('one card payment stands once, as the server wrote it, and stays when money went back through it', async () => {
    // Each call uses the same Square payment id, so they all speak of one payment. Without a named
    // person it is the server that writes.
    const pay = (amount: number, who: Identity = SERVICE) =>
      ask(
        who,
        `insert into invoice_payments (business_id, invoice_id, square_payment_id, amount)
        select 'alpha', id, 'sqp_1', ${amount} from invoices where business_id = 'alpha' limit 1 returning id`,
      )
    await expect(pay(10, manager)).rejects.toThrow("Card payments can't be written by hand.")
    await pay(10)
    await pay(20)
    // The payment exists now, so the manager's insert ends without an error and without a row. The
    // sum below stays at the server's 20, which had replaced the 10.
    expect(await pay(9000, manager)).toEqual([])
    expect(await stored(`select count(*)::int, sum(amount)::float from invoice_payments`)).toEqual({
      count: 1,
      sum: 20,
    })
    await db.exec(`insert into invoice_refunds (business_id, payment_id, amount, status, reason)
      select 'alpha', id, 5, 'completed', 'late' from invoice_payments`)
    // Once a refund hangs on the payment, even the server's repeat changes nothing: 30 is dropped
    // and 20 stays.
    expect(await pay(30)).toEqual([])
    expect(await stored(`select sum(amount)::float from invoice_payments`)).toEqual({ sum: 20 })
  })

  test('cards, gift cards and store credit are never paid by hand', async () => {
    const refused = /can't be written by hand/
    const insert = (method: string) =>
      ask(
        owner,
        `insert into payments (job_id, amount, payment_method, payment_type)
          select id, 500, $1, 'Tip' from jobs where title = 'mine'`,
        [method],
      )
    // What can be collected but not entered by hand. A method added to the first list alone is
    // therefore tested here without a change.
    const moved = COLLECT_METHODS.filter((method) => !HAND_METHODS.some((byHand) => byHand === method))
    // The extra spellings hide a method behind other capitals, outer spaces, a no-break space, an
    // em space, a tab and a zero-width space. Comparing the text as sent would let them pass.
    for (const method of [...moved, ' credit ', 'Gift\u00a0card', '\u2003Square\t', 'Cre\u200bdit']) {
      await expect(insert(method), method).rejects.toThrow(refused)
    }
    // Only the server can make such a row, so it is written past the rules to see what an Owner
    // may still do with it.
    await db.exec(`insert into payments (business_id, job_id, amount, payment_method, notes)
      select 'alpha', id, 5, 'Credit', 'moved' from jobs where title = 'mine'`)
    const change = (set: string) => write(owner, `update payments set ${set} where notes = 'moved'`)
    // Neither the amount nor the method may change, or credit could be raised or turned into cash
    // afterwards. The note is free, and the last line tries the other direction, from a payment by
    // hand to a card.
    await expect(change('amount = 500')).rejects.toThrow(refused)
    await expect(change(`payment_method = 'Cash'`)).rejects.toThrow(refused)
    expect(await change(`notes = 'called'`)).toBe(1)
    await expect(write(owner, `update payments set payment_method = 'Square'`)).rejects.toThrow(refused)
  })

  test('a gift card gets its code and keeps its balance from clients', async () => {
    const [card] = await ask(
      owner,
      `insert into gift_cards (name, initial_amount, balance, code)
      values ('Card', 50, 5000, 'AAAAAAAAAAAA') returning code, balance::float`,
    )
    // The code has twelve characters without I, O, 0 and 1. The balance starts at the initial
    // amount of 50, not at the 5000 sent.
    expect(card).toEqual({ code: expect.stringMatching(/^[A-HJ-NP-Z2-9]{12}$/), balance: 50 })
    expect(card!.code).not.toBe('AAAAAAAAAAAA')
    // The new name is kept and the balance is not, so a client's update of both still counts as
    // one row.
    expect(await write(owner, `update gift_cards set balance = 900, name = 'Gift'`)).toBe(1)
    expect(await stored('select name, balance::float from gift_cards')).toEqual({ name: 'Gift', balance: 50 })

    // Any redemption makes the card a used one, and from then on even the Owner can't delete it.
    await db.exec(`insert into gift_card_redemptions (business_id, gift_card_id, kind, place, amount)
      select 'alpha', id, 'adjust', 'admin', 5 from gift_cards`)
    await expect(write(owner, 'delete from gift_cards')).rejects.toThrow(
      "This gift card was used, so it can't be deleted.",
    )
  })
})

test('an activity line names the person who is signed in', async () => {
  await db.exec(`update employees set first_name = 'Tess', last_name = 'Ruiz' where email = 'Tech@Example.com'`)
  await ask(
    tech,
    `insert into activity_log (entity, action, message, actor_name, actor_email)
      values ('job', 'refund', 'x', 'Olivia Hart', 'owner@example.com')`,
  )
  // Name and address come from the signed-in person, not from the Owner's details that were sent.
  // The address is the lower-case one of the identity, not the spelling in the employee's row.
  expect(await stored('select actor_name, actor_email from activity_log')).toEqual({
    actor_name: 'Tess Ruiz',
    actor_email: 'tech@example.com',
  })
})

test('a change is stored with its line for the log, or neither is', async () => {
  const { id: job } = (await stored(`select id from jobs where title = 'mine'`))!
  // The number becomes the end of the id, so calling this twice with the same number gives two
  // lines that count as one.
  const line = (n: number, message: string) => ({
    id: `00000000-0000-4000-8000-00000000000${n}`,
    entity: 'job',
    action: 'updated',
    entity_id: job,
    entity_ref: '#001',
    message,
  })
  // The lines travel with the identity, not in the statement, so the database decides whether they
  // are stored.
  const say = (sql: string, ...lines: object[]) => write({ ...owner, told: JSON.stringify(lines) }, sql)
  const notes = (text: string) => `update jobs set notes = '${text}' where title = 'mine'`

  await say(notes('Gate 4'), line(1, 'Gate'), line(2, 'Two lines'))
  // The note already has this text. The update changes nothing, so its line is dropped.
  await say(notes('Gate 4'), line(3, 'Nothing changed'))
  await say(notes('Gate 5'), line(1, 'The same line again'))
  // The typographic apostrophe doesn't end the SQL string, and no job has this title, so the
  // update reaches no row.
  await say(`update jobs set notes = 'x' where title = 'nobody’s'`, line(4, 'No such job'))
  await expect(say(`update jobs set status = 'Lost' where title = 'mine'`, line(5, 'Refused'))).rejects.toThrow()
  // A phone repeats the step whose answer it missed, though the office took it back meanwhile.
  const step = (status: string) => `update jobs set status = '${status}' where title = 'mine'`
  // The different action keeps this line out of the query at the end, which reads only updates.
  const started = { ...line(6, 'Started'), action: 'status' }
  await write(owner, step('Confirmed'))
  await say(step('In Progress'), started)
  await write(owner, step('Confirmed'))
  await expect(say(step('In Progress'), started)).rejects.toThrow('Somebody changed the status of this job meanwhile.')
  const { rows } = await db.query(
    `select message, actor_email from activity_log where entity_id = '${job}' and action = 'updated' order by id`,
  )
  expect(rows).toEqual(['Gate', 'Two lines'].map((message) => ({ message, actor_email: 'owner@example.com' })))
})

test('a completed inspection no longer changes, but gets the photos that arrive late', async () => {
  await ask(tech, `insert into job_inspections (job_id, phase) select id, 'before' from jobs where title = 'mine'`)
  expect(await write(tech, `update job_inspections set completed_at = now()`)).toBe(1)
  // The inspection was completed one line above, so the update now finds no row that it may
  // change.
  expect(await write(tech, `update job_inspections set marks = '[1]'`)).toBe(0)
  const job = (await stored(`select id from jobs where title = 'mine'`))?.id
  const add = (who: Identity, folder: string) =>
    ask(who, `select inspection_add_photo($1, 'before', $2)`, [job, `${folder}/before/1-a.jpg`])
  // The same photo is added twice, as by a phone that missed the answer, and the list at the end
  // must hold it once.
  for (let time = 0; time < 2; time++) await add(tech, `alpha/${job}`)
  // The folder has to be that of the job. A wrong folder and a person from another business get
  // the same answer, which doesn't tell whether the job exists.
  await expect(add(tech, `alpha/${randomUUID()}`)).rejects.toThrow('Not found.')
  await expect(add(stranger, `alpha/${job}`)).rejects.toThrow('Not found.')
  const { photos } = (await stored(`select photos from job_inspections where phase = 'before'`))!
  expect(photos).toEqual([`alpha/${job}/before/1-a.jpg`])
})

test('each change of an inspection is a new saving, also from phones that name none', async () => {
  // Looks at the phase `after` only, since the `before` inspection of the same job is still there,
  // completed by the test above.
  const saving = async () => (await stored(`select saving from job_inspections where phase = 'after'`))?.saving
  await ask(tech, `insert into job_inspections (job_id, phase) select id, 'after' from jobs where title = 'mine'`)
  const first = await saving()
  expect(
    await write(
      tech,
      `update job_inspections set marks = '[{"id": "m", "x": 0, "y": 1, "type": "dent"}]'
    where phase = 'after'`,
    ),
  ).toBe(1)
  // The update didn't mention `saving`, so the database has to set a new value itself.
  expect(await saving()).not.toBe(first)
  const named = randomUUID()
  expect(await write(tech, `update job_inspections set saving = '${named}' where phase = 'after'`)).toBe(1)
  // A value that the client names is kept as it is, so the phone can recognise its own saving.
  expect(await saving()).toBe(named)
})
