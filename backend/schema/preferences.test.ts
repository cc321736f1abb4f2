/*
 * Runs the procedures that store a business's settings against a test database, as different
 * members of staff, and compares the rows afterwards. The connection is opened once for all tests
 * and nothing resets the data between them, so the price rows that one test has moved are what the
 * next one starts from. Writes name a signed-in role through `staff.who`, while the queries that
 * check the outcome pass null as the person.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { PREF_GROUPS } from '../../src/shared/rules/settings/pref-groups.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open('test')
})
afterAll(() => staff.db.close())

const save = (who: Parameters<Staff['who']>[0], types: string[], prices: object) =>
  staff.value(staff.who(who), 'select vehicle_types_save($1, $2)', [types, JSON.stringify(prices)])

it('two vehicle types trade names and keep their prices, also when the request comes twice', async () => {
  const prices = (type: string) =>
    staff.rows<{ id: string }>(
      null,
      `select id from business_services where business_id = 'demo' and vehicle_type = $1 order by id`,
      [type],
    )
  const [small, vans] = [await prices('Small Trucks'), await prices('Minivans')]
  // The product is 0 as soon as one list is empty, and two empty lists would trade places without
  // proving anything.
  expect(small.length * vans.length).toBeGreaterThan(0)
  // The map goes from price id to new type. Ids stay put when names change, so sending it a second
  // time can't swap the names back.
  const moved = Object.fromEntries([
    ...small.map(({ id }) => [id, 'Minivans']),
    ...vans.map(({ id }) => [id, 'Small Trucks']),
  ])
  for (const _ of ['sent', 'repeated']) await save('owner', ['Minivans', 'Small Trucks'], moved)
  expect(await prices('Minivans')).toEqual(small)
  expect(await prices('Small Trucks')).toEqual(vans)
})

it('a former name leads to what its type is called now, unless a type has it again', async () => {
  await staff.db.exec(`update business_settings set former_vehicle_types = '{}' where business_id = 'demo'`)
  const former = () =>
    staff.value(null, `select former_vehicle_types from business_settings where business_id = 'demo'`)
  const priced = async (from: string, to: string) => {
    const rows = await staff.rows<{ id: string }>(
      null,
      `select id from business_services where business_id = 'demo' and vehicle_type = $1`,
      [from],
    )
    expect(rows.length).toBeGreaterThan(0)
    return Object.fromEntries(rows.map(({ id }) => [id, to]))
  }
  // The null sits where a later test passes the settings version, so these saves can be repeated
  // without one. `renamed` is for types without price rows, whose new name no price id can tell.
  const rename = async (types: string[], prices: object, renamed: object = {}) => {
    const sql = 'select vehicle_types_save($1, $2, null, $3)'
    await staff.value(staff.who('owner'), sql, [types, JSON.stringify(prices), JSON.stringify(renamed)])
    return former()
  }
  // Boats have no price yet.
  await rename(['Trucks', 'Vans'], await priced('Small Trucks', 'Trucks'))
  // Small Trucks became Trucks in the save before, and now both names must lead straight to
  // Pickups, with no stop at Trucks.
  expect(await rename(['Pickups', 'Yachts'], await priced('Trucks', 'Pickups'), { Boats: 'Yachts' })).toEqual({
    'Small Trucks': 'Pickups',
    Trucks: 'Pickups',
    Boats: 'Yachts',
  })
  // Neither list saved above contains Minivans, yet its price rows must still be there, or
  // `priced` fails.
  const swapped = { ...(await priced('Pickups', 'Minivans')), ...(await priced('Minivans', 'Pickups')) }
  const afterSwap = { 'Small Trucks': 'Minivans', Trucks: 'Minivans', Boats: 'Yachts' }
  for (const _ of ['sent', 'repeated']) expect(await rename(['Minivans', 'Pickups'], swapped)).toEqual(afterSwap)
  // The new type in lower case takes the entry Trucks away, so names are compared without regard
  // to case.
  expect(await rename(['Minivans', 'Pickups', 'trucks'], {})).toEqual({ 'Small Trucks': 'Minivans', Boats: 'Yachts' })
})

it('staff are given each column of the preferences that the apps read', async () => {
  const given = await staff.value<object>(staff.who('tech'), 'select get_business_prefs()')
  expect(Object.keys(given).sort()).toEqual(
    Object.values(PREF_GROUPS)
      .map(({ column }) => column)
      .sort(),
  )
})

it.each([
  ['manager', ['Car'], 'You may not do this.'],
  ['owner', ['Car', ' '], 'Every vehicle type needs a name.'],
  ['owner', ['Car', 'car'], 'Two vehicle types have the same name.'],
] as const)('%s can not store %j', async (who, types, message) => {
  await expect(save(who, [...types], {})).rejects.toThrow(message)
})

it.each([
  ['update business_settings set version = $1'],
  [
    `select set_past_due_prefs(
      '{"enabled": true, "first_after_days": 1, "every_days": 7, "max_sends": 3, "channel": "email"}', $1)`,
  ],
  [`select vehicle_types_save('{Car}', '{}', $1)`],
])('what builds on older settings is refused, so that it undoes nothing: %s', async (write) => {
  const version = await staff.value<number>(null, `select version from business_settings where business_id = 'demo'`)
  // The first write must pass and move the version on. The same number is then out of date, and
  // the second write gets PT409.
  await staff.value(staff.who('owner'), write, [version])
  await expect(staff.value(staff.who('owner'), write, [version])).rejects.toMatchObject({ code: 'PT409' })
})

it('what former versions stored and the forms refuse now is put right', async () => {
  const columns = 'late_fee, cancellation_hours, primary_color, secondary_color, accent_color, background_color'
  await staff.db.exec(`update business_settings set (${columns}) = (-50, -5, 'blue', 'FFAA00', '#0ea5e9', null)
    where business_id = 'demo'`)
  await staff.db.exec(readFileSync(new URL('changes/061-settings-that-their-forms-take.sql', import.meta.url), 'utf8'))
  // Negative numbers become 0, a colour without its # gains one, a colour word becomes null, and
  // good or absent values stay.
  expect(await staff.rows(null, `select ${columns} from business_settings where business_id = 'demo'`)).toEqual([
    {
      late_fee: '0.00',
      cancellation_hours: 0,
      primary_color: null,
      secondary_color: '#FFAA00',
      accent_color: '#0ea5e9',
      background_color: null,
    },
  ])
})
