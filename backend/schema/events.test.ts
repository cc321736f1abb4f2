import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { EMPLOYEE, seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())
beforeEach(() => staff.db.exec('delete from events'))

const event = { title: 'Meeting', event_type: 'Meeting', event_date: '2026-03-02', end_date: '2026-03-02' }
// March 2, 2026 is a Monday.
const mondays = { freq: 'weekly', interval: 1, weekdays: [1], until: '2026-03-30' }

const save = (fields: object, scope = 'one') =>
  staff.value(staff.who('manager'), 'select event_save($1, $2)', [{ ...event, ...fields }, scope])

interface Stored {
  id: string
  day: string
  title: string
  until: string | null
  series: string | null
}
const stored = () =>
  staff.rows<Stored>(
    null,
    `select id, to_char(event_date, 'MM-DD') as day, title, repeat_rule ->> 'until' as until, series_id as series
      from events order by event_date`,
  )
const days = async () => (await stored()).map((row) => row.day)
const idOn = async (day: string) => (await stored()).find((row) => row.day === day)?.id

describe('laying out a series', () => {
  it.each([
    ['daily', { freq: 'daily', until: '2026-03-04' }, '2026-03-02', ['03-02', '03-03', '03-04']],
    [
      'weekly from a day that is not among them',
      { ...mondays, weekdays: [5, 1], until: '2026-03-13' },
      '2026-03-03',
      ['03-06', '03-09', '03-13'],
    ],
    [
      'monthly on the 31st',
      { freq: 'monthly', until: '2026-08-31' },
      '2026-03-31',
      ['03-31', '05-31', '07-31', '08-31'],
    ],
  ])('%s', async (_, repeat_rule, event_date, expected) => {
    await save({ repeat_rule, event_date, end_date: event_date })
    expect(await days()).toEqual(expected)
    expect(new Set((await stored()).map((row) => row.series)).size).toBe(1)
  })

  it('refuses a rule without any date, and leaves the event as it was', async () => {
    await save({})
    const only = { ...mondays, weekdays: [0], until: '2026-03-04' }
    await expect(save({ id: await idOn('03-02'), repeat_rule: only })).rejects.toThrow('No date matches this repeat.')
    expect(await days()).toEqual(['03-02'])
  })

  it('lays an endless series out two years ahead', async () => {
    await save({ repeat_rule: { freq: 'monthly', until: null } })
    expect((await days()).length).toBeGreaterThanOrEqual(24)
  })
})

describe('changing a series', () => {
  beforeEach(() => save({ repeat_rule: mondays }))

  it('keeps the rule when none is sent, and moves the dates along', async () => {
    const id = await idOn('03-16')
    await save({ id, title: 'Later', event_date: '2026-03-17', end_date: '2026-03-18' }, 'following')
    expect((await stored()).map((row) => [row.day, row.title, row.until])).toEqual([
      ['03-02', 'Meeting', '2026-03-30'],
      ['03-09', 'Meeting', '2026-03-30'],
      ['03-17', 'Later', '2026-03-30'],
      ['03-24', 'Later', '2026-03-30'],
      ['03-31', 'Later', '2026-03-30'],
    ])
    expect(await staff.value(null, 'select count(*)::int from events where end_date = event_date + 1')).toBe(3)
  })

  it('begins a new series from this date on with a new rule', async () => {
    const id = await idOn('03-16')
    const change = {
      id,
      event_date: '2026-03-16',
      end_date: '2026-03-16',
      repeat_rule: { ...mondays, weekdays: [1, 3], until: '2026-03-23' },
    }
    await save(change, 'following')
    // The answer may have been lost: the same change again does nothing more.
    await save(change, 'following')
    const rows = await stored()
    expect(rows.map((row) => [row.day, row.until])).toEqual([
      ['03-02', '2026-03-15'],
      ['03-09', '2026-03-15'],
      ['03-16', '2026-03-23'],
      ['03-18', '2026-03-23'],
      ['03-23', '2026-03-23'],
    ])
    expect(rows[2]?.id).toBe(id)
    expect(rows[1]?.series).not.toBe(rows[2]?.series)
  })

  it('lays the whole series out again from its first date', async () => {
    const id = await idOn('03-16')
    const until = '2026-03-16'
    await save({ id, event_date: '2026-03-16', end_date: '2026-03-16', repeat_rule: { freq: 'daily', until } }, 'all')
    expect(await days()).toHaveLength(15)
    expect(await idOn('03-16')).toBe(id)
  })

  it.each([
    ['following', ['03-02', '03-09', '03-16']],
    ['all', ['03-16']],
  ])('stops repeating for %s', async (scope, left) => {
    await save({ id: await idOn('03-16'), event_date: '2026-03-16', end_date: null, repeat_rule: null }, scope)
    const rows = await stored()
    expect(rows.map((row) => row.day)).toEqual(left)
    expect(rows.at(-1)).toMatchObject({ series: null, until: null })
  })

  it.each([
    ['one', ['03-02', '03-09', '03-23', '03-30'], '2026-03-30'],
    ['following', ['03-02', '03-09'], '2026-03-15'],
    ['all', [], undefined],
  ])('deletes %s', async (scope, left, until) => {
    const id = await idOn('03-16')
    await expect(staff.value(staff.who('manager'), 'select event_delete($1, $2)', [id, scope])).rejects.toThrow(
      'You may not do this.',
    )
    await staff.value(staff.who('owner'), 'select event_delete($1, $2)', [id, scope])
    expect(await days()).toEqual(left)
    expect((await stored())[0]?.until).toBe(until)
  })
})

it('takes nobody and nothing from another business, and no writer without the right', async () => {
  await expect(save({ employee_ids: [EMPLOYEE.harborOwner] })).rejects.toThrow('Not found.')
  await expect(save({ id: seedId(99, 1) })).rejects.toThrow('Not found.')
  await save({ employee_ids: [EMPLOYEE.tech], business_id: 'harbor' })
  const id = await idOn('03-02')
  const take = staff.value(staff.who('harborOwner', 'harbor'), 'select event_delete($1, $2)', [id, 'one'])
  await expect(take).rejects.toThrow('Not found.')
  await expect(staff.value(staff.who('tech'), 'select event_save($1, $2)', [event, 'one'])).rejects.toThrow(
    'You may not do this.',
  )
})

it('moves the main shop in one step', async () => {
  const [first, second] = await staff.rows<{ id: string }>(
    null,
    `insert into shops (business_id, name, address, is_main) values ('demo', 'A', '', true), ('demo', 'B', '', false) returning id`,
  )
  await staff.value(staff.who('manager'), 'select shop_set_main($1)', [second?.id])
  expect(await staff.rows(null, 'select id from shops where is_main')).toEqual([second])
  await expect(
    staff.value(staff.who('harborOwner', 'harbor'), 'select shop_set_main($1)', [first?.id]),
  ).rejects.toThrow('Not found.')
})
