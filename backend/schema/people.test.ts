import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { EMPLOYEE } from '../seed/ids.ts'
import { Staff } from './staff.ts'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
})
afterAll(() => staff.db.close())

describe('the businesses of a person', () => {
  it.each([
    ['both', ['demo', 'harbor']],
    ['waitingOwner', ['waiting']],
    ['pausedOwner', []],
    ['closedOwner', []],
    ['former', []],
    ['nobody', []],
  ] as const)('%s can open %j', async (name, businesses) => {
    const rows = await staff.rows<{ business_id: string }>(staff.who(name, null), 'select * from my_businesses()')
    expect(rows.map((row) => row.business_id)).toEqual(businesses)
  })

  it('remembers the open business only where the person works', async () => {
    const both = staff.who('both', null)
    expect(await staff.value(both, 'select app.business()')).toBeNull()
    await staff.value(both, `select set_active_business('Harbor')`)
    expect(await staff.value(both, 'select app.business()')).toBe('harbor')
    await expect(staff.value(staff.who('tech', null), `select set_active_business('harbor')`)).rejects.toThrow(
      'You may not do this.',
    )
  })

  it('keeps a device with the person who signed in on it last', async () => {
    const register = `select push_register('web', 'token', 'technician')`
    await staff.value(staff.who('tech'), register)
    await staff.value(staff.who('tech2'), register)
    await staff.value(staff.who('tech'), `select push_unregister('token')`)
    expect(await staff.value(null, 'select count(*)::int from app.push_devices')).toBe(1)
    await staff.value(staff.who('tech2'), `select push_unregister('token')`)
    expect(await staff.value(null, 'select count(*)::int from app.push_devices')).toBe(0)
  })
})

it('somebody new is entered again until they were invited, and never in place of a colleague', async () => {
  const add = (who: 'owner' | 'manager', person: object, pay = {}) =>
    staff.value(staff.who(who), 'select employee_add($1, $2)', [JSON.stringify(person), JSON.stringify(pay)])
  const ines = { id: randomUUID(), first_name: 'Ines', last_name: 'Moreau', email: 'inse@example.com', role: 'Manager' }
  await expect(add('manager', ines)).rejects.toThrow('You may not do this.')
  await add('owner', ines)
  const corrected = { ...ines, email: 'ines@example.com' }
  await add('owner', corrected, { hourly_rate: 24 })
  expect(await add('owner', { ...corrected, id: randomUUID(), email: 'Ines@example.com' }, { notes: 'Van 2' })).toBe(
    ines.id,
  )
  const stored = `select email, to_invite, hourly_rate, pay.notes from employees e
    join employee_pay pay on pay.employee_id = e.id where last_name = 'Moreau'`
  expect(await staff.rows(null, stored)).toEqual([
    { email: 'ines@example.com', to_invite: ines.id, hourly_rate: null, notes: 'Van 2' },
  ])
  await staff.value(null, 'update employees set to_invite = null where id = $1', [ines.id])
  for (const email of ['ines@example.com', 'tech@example.com']) {
    await expect(add('owner', { ...corrected, id: randomUUID(), email })).rejects.toMatchObject({ code: '23505' })
  }
})

describe('contacts of a company', () => {
  const save = 'select customer_contacts_save($1, $2)'
  const newCompany = (business: string) =>
    staff.value<string>(
      null,
      `insert into customers (business_id, full_name, customer_type) values ($1, 'Bayline', 'business') returning id`,
      [business],
    )
  const contacts = (company: string) =>
    staff.rows<{ id: string; name: string; role: string | null; is_main: boolean }>(
      null,
      'select id, name, role, is_main from customer_contacts where customer_id = $1 order by sort',
      [company],
    )

  it('become exactly the list, with one main contact', async () => {
    const company = await newCompany('demo')
    const manager = staff.who('manager')
    await staff.value(manager, save, [company, JSON.stringify([{ name: ' Ann ', role: ' ' }, { name: 'Bo' }])])
    const [ann, bo] = await contacts(company)
    expect([ann, bo]).toMatchObject([
      { name: 'Ann', role: null, is_main: true },
      { name: 'Bo', is_main: false },
    ])
    const next = [{ name: 'Cy' }, { id: bo?.id, name: 'Bob', is_main: true }, { name: 'Di', is_main: true }]
    await staff.value(manager, save, [company, JSON.stringify(next)])
    expect(await contacts(company)).toMatchObject([
      { name: 'Cy', is_main: false },
      { id: bo?.id, name: 'Bob', is_main: true },
      { name: 'Di', is_main: false },
    ])
  })

  it('keep the ids that the client gives new ones, so that the list can be sent again', async () => {
    const company = await newCompany('demo')
    const list = [
      { id: randomUUID(), name: 'Ann' },
      { id: randomUUID(), name: 'Bo' },
    ]
    for (let time = 0; time < 2; time++) {
      await staff.value(staff.who('manager'), save, [company, JSON.stringify(list)])
      expect(await contacts(company)).toMatchObject(list)
    }
  })

  it('are filled in once by people who may only make customers', async () => {
    const company = await newCompany('demo')
    const rights = `update business_settings set role_prefs = $1 where business_id = 'demo'`
    await staff.value(null, rights, ['{"Manager": {"customers": {"update": false}}}'])
    const first = [{ id: randomUUID(), name: 'Ann' }]
    const saved = (list: object[]) => staff.value(staff.who('manager'), save, [company, JSON.stringify(list)])
    for (let time = 0; time < 2; time++) await saved(first)
    await expect(saved([{ ...first[0], name: 'Bo' }])).rejects.toThrow('You may not do this.')
    await expect(saved([...first, { name: 'Bo' }])).rejects.toThrow('You may not do this.')
    await staff.value(null, rights, [null])
    expect(await contacts(company)).toMatchObject(first)
  })

  it('are never taken from another customer, and nothing is half-saved', async () => {
    const manager = staff.who('manager')
    const [company, other, foreign] = [await newCompany('demo'), await newCompany('demo'), await newCompany('harbor')]
    await staff.value(manager, save, [company, JSON.stringify([{ name: 'Ann' }])])
    const [ann] = await contacts(company)
    const taken = JSON.stringify([{ name: 'New' }, { id: ann?.id, name: 'Stolen' }])
    await expect(staff.value(manager, save, [other, taken])).rejects.toThrow('Not found.')
    expect(await contacts(other)).toEqual([])
    await expect(staff.value(manager, save, [foreign, '[]'])).rejects.toThrow('Not found.')
    await expect(staff.value(manager, save, [company, '[{"name": " "}]'])).rejects.toThrow(
      'Every contact needs a name.',
    )
    await expect(staff.value(staff.who('tech'), save, [company, '[]'])).rejects.toThrow('You may not do this.')
    expect(await contacts(company)).toEqual([ann])
  })
})

describe('somebody who leaves', () => {
  const [ann, bob] = [EMPLOYEE.tech, EMPLOYEE.tech2]
  const turn = (isActive: boolean) =>
    staff.rows(staff.who('owner'), 'update employees set is_active = $2 where id = $1', [ann, isActive])
  const jobIn = (days: number, people: string[], status = 'Confirmed') =>
    staff.value<string>(
      null,
      `insert into jobs (business_id, status, service_date, assigned_to, assigned_employee_ids)
        values ('demo', $3, app.today('demo') + $1::int, ($2::uuid[])[1], $2) returning id`,
      [days, people, status],
    )
  const to = (id: string, status: string) =>
    staff.rows(staff.who('owner'), 'update jobs set status = $2 where id = $1', [id, status])
  const peopleOn = (id: string) =>
    staff.value(
      null,
      `select assigned_employee_ids from jobs where id = $1 and assigned_to is not distinct from assigned_employee_ids[1]`,
      [id],
    )

  it.each([
    ['what was planned for their last day', 0, false, [bob]],
    ['what was planned for later', 2, false, [bob]],
    ['a day before, closed by somebody else', -1, false, [ann, bob]],
    ['done before its day, and opened once more since', 2, true, [ann, bob]],
    ['begun together on their last day', 0, false, [ann, bob], true],
  ])('has no part in jobs that others do: %s', async (_, days, isDone, people, isBegun = false) => {
    const job = await jobIn(days, [ann, bob])
    const alone = await jobIn(days, [ann])
    if (isDone || isBegun) for (const id of [job, alone]) await to(id, isDone ? 'Completed' : 'In Progress')
    await turn(false)
    if (isDone) for (const id of [job, alone]) await to(id, 'Confirmed')
    for (const id of [job, alone]) await to(id, 'Completed')
    await turn(true)
    expect([await peopleOn(job), await peopleOn(alone)]).toEqual([people, people.filter((id) => id === ann)])
    const paid = await staff.rows(null, 'select employee_id as id from job_commissions where job_id = $1', [job])
    expect(paid.map(({ id }) => id).sort()).toEqual([...people].sort())
  })

  it('has their jobs again when they return, but none whose day passed meanwhile, unless they had begun it', async () => {
    const begun = await jobIn(-2, [ann, bob], 'In Progress')
    const jobs = [await jobIn(-5, [ann, bob]), await jobIn(-2, [ann, bob]), await jobIn(2, [ann, bob]), begun]
    await turn(false)
    await staff.db.exec('alter table employees disable trigger d_leaving')
    await staff.rows(null, `update employees set left_at = now() - interval '3 days' where id = $1`, [ann])
    await staff.db.exec('alter table employees enable trigger d_leaving')
    await turn(true)
    expect(await Promise.all(jobs.map(peopleOn))).toEqual([[ann, bob], [bob], [ann, bob], [ann, bob]])
  })
})

describe('mail, role and whether somebody is active', () => {
  const change = (who: 'owner' | 'manager', person: keyof typeof EMPLOYEE, columns: string) =>
    staff.rows(staff.who(who), `update employees set ${columns} where id = $1 returning id`, [EMPLOYEE[person]])

  it.each(["email = 'x@example.com'", "role = 'Manager'", 'is_active = false'])(
    'are the Owner’s: %s',
    async (columns) => {
      await expect(change('manager', 'tech', columns)).rejects.toThrow('You may not do this.')
      expect(await change('owner', 'tech', columns)).toHaveLength(1)
    },
  )

  it.each(["role = 'Manager'", 'is_active = false'])('the last active Owner keeps: %s', async (columns) => {
    await expect(change('owner', 'owner', columns)).rejects.toThrow('A business needs at least one active Owner.')
  })
})
