/*
 * Checks that data of each kept former version can be brought to today's schema and worked with
 * afterwards. The first `beforeAll` records what a new database has, once for the local and once
 * for the hosted kind. Each version is then loaded as it was, brought forward by the running
 * system or by `deploy`, and handed to `goesOn`, which compares its schema with that record and
 * goes through edits, payments and repeated events. `goesOn` changes the data as it goes, so its
 * steps depend on their order.
 */
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { PGlite } from '@electric-sql/pglite'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { workAWeek } from '../../scripts/week-of-work.ts'
import { RunningSystem } from '../../tests/running-system.ts'
import { openAsItIs } from '../database.ts'
import { TestDesk } from '../functions/lib/test-desk.ts'
import pay from '../functions/square-payment.ts'
import { deploy } from '../hosted.ts'
import { deployedProject, emptyProject } from '../real-postgres/project.ts'
import type { Home } from '../schema/apply.ts'
import { EVERYTHING_MADE } from '../schema/everything-made.ts'
import { Staff } from '../schema/staff.ts'
import { formerDatabase, formerVersions } from './former.ts'

/** What a new database of today's version has. */
const made: Partial<Record<Home, unknown[]>> = {}
const everythingIn = async (db: PGlite, home: Home) => (await db.query(EVERYTHING_MADE[home])).rows

beforeAll(async () => {
  const [local, hosted] = await Promise.all([Staff.open().then(({ db }) => db), deployedProject()])
  made.local = await everythingIn(local, 'local')
  made.hosted = await everythingIn(hosted, 'hosted')
  await Promise.all([local.close(), hosted.close()])
})

/** Whether people can go on with what they had. */
async function goesOn(db: PGlite, home: Home): Promise<void> {
  // A database that was brought forward must end up with the same things as a new one of its kind,
  // not merely with working tables.
  expect(await everythingIn(db, home)).toEqual(made[home])
  const staff = new Staff(db)
  const desk = new TestDesk(staff)
  const manager = staff.who('manager')

  // A record that was not noted as known would be told to everybody as new.
  const unknown = `select kind, id from (select 'jobs' as kind, id from jobs union all select 'customers', id from customers
    union all select 'events', id from events) known where (kind, id) not in (select kind, id from changed_records)`
  expect(await staff.rows(null, unknown)).toEqual([])
  // Whose percent is not kept with a job that is done would be paid another one after each raise.
  const unkept = `select id, person from jobs, unnest(assigned_employee_ids) person where status = 'Completed'
    and (id, person) not in (select job_id, employee_id from job_commissions)`
  expect(await staff.rows(null, unkept)).toEqual([])

  // Everything known so far is dated back a day, so that `changed_lately` below can only report
  // what the next update touches.
  await db.exec(`update changed_records set changed_at = now() - interval '1 day'`)
  // Whoever asked for the first job shares its id.
  const job = await staff.value<string>(
    manager,
    `select j.id from jobs j join customers c using (id) join bookings b using (id)
      where b.status = 'Converted' and j.status = 'Completed' and j.total > 0 limit 1`,
  )
  await staff.rows(manager, 'update jobs set price_override = 900 where id = $1', [job])
  const lately = `select kind from jsonb_to_recordset(changed_lately(60)) as x (kind text, id uuid) where id = $1`
  // The job, its customer and its booking have the same id here. Only the job was changed, so an
  // entry of another kind would mean that changes are noted for the wrong record.
  expect(await staff.rows(manager, lately, [job])).toEqual([{ kind: 'jobs' }])

  const before = (await desk.job(job))!.due
  await staff.rows(manager, `insert into payments (job_id, amount, payment_method) values ($1, 5, 'Cash')`, [job])
  const number = String(await staff.value(manager, 'select job_number from jobs where id = $1', [job]))
  const card = { action: 'charge', sourceId: 'cnon:card-nonce-ok', amount: 700, attemptId: randomUUID() }
  expect(await desk.ask(pay, 'manager', { ...card, businessId: 'demo', jobId: number })).toMatchObject({
    recorded: true,
  })
  // Two payments came in since `before` was read: 5 in cash and 700 cents by card, which is 5 + 7
  // = 12 less to pay.
  expect((await desk.job(job))!.due).toBeCloseTo(before - 12)

  // Half a year later.
  await db.exec(`update app.event_series set laid_to = current_date + 180;
    delete from events where series_id is not null and event_date > current_date + 180`)
  // The series were just cut back to 180 days from today, without events after that. A result of 0
  // would mean that the former version's series are no longer continued.
  expect(await staff.value<number>(manager, 'select events_extend()')).toBeGreaterThan(0)
}

describe.each(formerVersions())('the data of %s', (commit) => {
  let home: string
  beforeAll(() => {
    // Each version gets a folder of its own, which `afterAll` removes even if the test fails.
    home = mkdtempSync(join(tmpdir(), 'tovrena-former-'))
  })
  afterAll(() => rmSync(home, { recursive: true, force: true }))

  it('opens with the next start, and another week is worked with it', async () => {
    const [folder, site] = [join(home, 'database'), join(home, 'site')]
    mkdirSync(site)
    // `openDatabase` would build today's schema in the new folder. The former one needs a blank
    // database.
    const old = await openAsItIs({ folder })
    await old.transaction((tx) => tx.exec(formerDatabase(commit, 'local').join('\n')))
    // The system opens the same folder next, so this connection has to be closed first.
    await old.close()

    const system = await RunningSystem.start({ data: ['--data', home], pages: ['--site', site] })
    await workAWeek(system, 1).finally(() => system.stop())
    // Opened without applying anything, so that `goesOn` sees what the system itself made of the
    // data. Stopping the system comes first, also when the week of work fails.
    const db = await openAsItIs({ folder })
    await goesOn(db, 'local').finally(() => db.close())
  })

  it('is brought forward on a hosted Postgres', async () => {
    const project = await emptyProject()
    try {
      await project.db.transaction((tx) => tx.exec(formerDatabase(commit, 'hosted').join('\n')))
      // The old rows are committed before this. `deploy` makes its own connection from the
      // address, while `project.db` stays open for the checks that follow.
      await deploy(project.address)
      await goesOn(project.db, 'hosted')
    } finally {
      await project.close()
    }
  })
})
