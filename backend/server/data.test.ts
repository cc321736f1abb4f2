import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Data } from './data.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'tovrena-data-'))
})
afterEach(() => rmSync(home, { recursive: true, force: true }))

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
  writeFileSync(`${folder()}.unfinished`, '')
  expect(await names()).toBe('Harbor Auto Spa')
})

it('of an older schema is told and opened', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await names()
  expect(warn).not.toHaveBeenCalled()
  writeFileSync(`${folder()}.schema`, 'older')
  expect(await names()).toBe('Harbor Auto Spa')
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('npm run reset'))
  warn.mockRestore()
})

it('that cannot be opened can be reset', async () => {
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
  const known = async () =>
    (await db.query(`select reltuples::int as rows from pg_class where oid = 'customers'::regclass`)).rows
  await expect.poll(known, { timeout: 5000 }).toEqual([{ rows: 1000 }])
  await data.close()
})
