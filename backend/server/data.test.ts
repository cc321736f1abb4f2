/*
 * Checks that the data outlives a restart, an upgrade and a failed start, with databases in a
 * temporary folder that is new for each test. A call of names is one whole run of the server:
 * open, change, read one name, close. Calls in a row therefore stand for restarts, and the name
 * tells what became of the rows: "Kept" was written by a test, "Harbor Auto Spa" comes from a new
 * seed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { firstTables, schemaVersion } from '../database.ts'
import { Data } from './data.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'tovrena-data-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

/**
 * One level below home, because Data puts its ".unfinished" and ".schema" files beside the folder;
 * this way they are removed with home.
 */
const folder = () => join(home, 'database')

/** Opens the data as a start of the server does, and closes it again. */
async function names(change = ''): Promise<string> {
  const data = new Data(folder(), 'empty', async () => {})
  const db = await data.open
  if (change) await db.exec(change)
  const { rows } = await db.query<{ name: string }>(`select name from business_settings where business_id = 'harbor'`)
  await data.close()
  return rows[0]?.name ?? ''
}

it('stays over a restart, and is begun anew after a start that was broken off', async () => {
  expect(await names(`update business_settings set name = 'Kept' where business_id = 'harbor'`)).toBe('Kept')
  expect(await names()).toBe('Kept')
  // The mark that begin sets while it fills the folder. A start that finds it seeds anew, even
  // over a folder that is whole.
  writeFileSync(`${folder()}.unfinished`, '')
  expect(await names()).toBe('Harbor Auto Spa')
})

it('from before changes were recorded is brought forward, with its rows', async () => {
  const old = await firstTables(folder())
  // Three cases for the upgrade, which moves notes from employees to employee_pay: a note with a
  // pay row, a note without one, and an empty note.
  await old.exec(`insert into business_settings (business_id, name) values ('harbor', 'Kept');
    insert into employees (business_id, email, role, notes) values
      ('harbor', 'paid@example.com', 'Technician', 'Has a key'), ('harbor', 'new@example.com', 'Technician', 'Has none'),
      ('harbor', 'quiet@example.com', 'Technician', '');
    insert into employee_pay (business_id, employee_id, hourly_rate)
      select business_id, id, 22 from employees where email like 'paid%'`)
  await old.close()
  // Selecting from the function fails unless the upgrade has created it.
  expect(await names('select from public.my_businesses()')).toBe('Kept')

  const data = new Data(folder(), 'empty', async () => {})
  const people = `select e.notes as open, hourly_rate::int as rate, p.notes from employees e
    left join employee_pay p on p.employee_id = e.id order by email`
  // In order of email: new, paid, quiet. The note without a pay row got one with no rate, the rate
  // of 22 survived, and the empty note came out as null.
  expect((await (await data.open).query(people)).rows).toEqual([
    { open: null, rate: null, notes: 'Has none' },
    { open: null, rate: 22, notes: 'Has a key' },
    { open: null, rate: null, notes: null },
  ])
  await data.close()
})

it('that cannot be brought forward is told and stays as it is', async () => {
  await names(`update supabase_migrations.schema_migrations set statements = '{create table other ()}';
    drop function public.my_businesses`)
  // A version other than the current one makes the start try the upgrade, which then meets the
  // changed statements.
  writeFileSync(`${folder()}.schema`, 'older')
  await expect(names()).rejects.toThrow('not those that this database was made with')
  // With the current version the upgrade is skipped and the database opens. That the dropped
  // function is still gone shows that the failed try changed nothing.
  writeFileSync(`${folder()}.schema`, schemaVersion())
  await expect(names('select from public.my_businesses()')).rejects.toThrow('does not exist')
})

it('that cannot be opened can be reset', async () => {
  // Fails for the first opening only, so that the one within the reset succeeds.
  const opened = vi.fn(async () => {}).mockRejectedValueOnce(new Error('no'))
  const data = new Data(folder(), 'empty', opened)
  await expect(data.open).rejects.toThrow('no')
  await data.reset('empty')
  await data.close()
  expect(await names()).toBe('Harbor Auto Spa')
})

it('is counted again after large writes', async () => {
  const data = new Data(undefined, 'empty', async () => {})
  const db = await data.open
  await db.exec(`insert into customers (business_id) select 'demo' from generate_series(1, 1000)`)
  data.written()
  // PostgreSQL's own estimate of the rows, which an insert leaves as it is until the table is
  // analyzed. It is polled because written only sets a timer.
  const known = async () =>
    (await db.query(`select reltuples::int as rows from pg_class where oid = 'customers'::regclass`)).rows
  await expect.poll(known, { timeout: 5000 }).toEqual([{ rows: 1000 }])
  await data.close()
})
