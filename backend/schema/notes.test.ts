import { afterAll, beforeAll, expect, it } from 'vitest'
import { joinNotes } from '../../src/shared/rules/values/notes.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

it('notes of a page that closes are joined as on any open one', async () => {
  const texts = [
    '',
    'Dog',
    'Dog, Rex',
    'Dog, Rex ',
    'Cat',
    'Dog. Gate 12',
    'Gate 12 ',
    'Gate 15',
    'Gate 12, Rex',
    'Dogs',
    'Cat\nDog, Rex',
    'Dog, Max\n\nCat',
    'Dog, Rex\nCat',
  ]
  const known = [[''], ['Dog'], ['', 'Dog'], ['Dog', 'Dog, Rex'], ['Dog, Rex'], ['Gate 12'], ['Gate 1']]
  const cases = known.flatMap((known) => texts.flatMap((typed) => texts.map((stored) => ({ known, typed, stored }))))
  for (const { known, typed, stored } of cases) {
    const joined = await staff.value(null, 'select app.joined_notes($1, $2, $3)', [known, typed, stored])
    expect({ known, typed, stored, joined }).toEqual({ known, typed, stored, joined: joinNotes(known, typed, stored) })
  }
})

it('a record can be changed whatever version its maker gave it', async () => {
  const manager = staff.who('manager')
  const sql = `insert into customers (full_name, version) values ('Ann', 2147483647) returning id`
  const id = await staff.value(manager, sql)
  for (const notes of ['Dog', 'Cat']) {
    expect(
      await staff.rows(manager, 'update customers set notes = $2 where id = $1 returning notes', [id, notes]),
    ).toEqual([{ notes }])
  }
})

it('notes are added by those who may change the record', async () => {
  const id = await staff.value(null, `insert into jobs (business_id, notes) values ('demo', 'Gate 12') returning id`)
  const add = (name: 'manager' | 'tech') =>
    staff.rows(staff.who(name), 'select notes_add($1, $2, $3, $4)', ['jobs', id, [''], 'Door sticks'])
  const notes = () => staff.value(null, 'select notes from jobs where id = $1', [id])
  await add('tech').catch(() => undefined)
  expect(await notes()).toBe('Gate 12')
  await add('manager')
  expect(await notes()).toBe('Gate 12\nDoor sticks')
})
