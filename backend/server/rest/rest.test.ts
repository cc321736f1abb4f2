import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { CUSTOMER, EMPLOYEE, JOB } from '../../seed/ids.ts'
import { type Client, type TestServer, testServer } from '../test-server.ts'

let server: TestServer
let owner: Client
let tech: Client

beforeAll(async () => {
  server = await testServer('demo')
  owner = await server.signIn('owner', 'demo')
  tech = await server.signIn('tech', 'demo')
})
afterAll(() => server.close())

const demo = { business_id: 'demo' }

describe('reading', () => {
  it('nests linked rows both ways, two levels deep, with numbers as numbers', async () => {
    const { data, error } = await owner
      .from('jobs')
      .select('*, customers(*), job_vehicles(*, vehicles(make)), job_items(name, unit_price), payments(count)')
      .eq('id', JOB.todayConfirmed)
      .single()
    expect(error).toBeNull()
    expect(data.customers.full_name).toEqual(expect.any(String))
    expect(data.job_vehicles.length).toBeGreaterThan(1)
    expect(data.job_vehicles[0].vehicles).toEqual({ make: expect.any(String) })
    expect(data.job_items[0].unit_price).toEqual(expect.any(Number))
    expect(data.payments).toEqual([{ count: 0 }])
  })

  it('refuses what is nested without end, and goes on', async () => {
    const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth)
    const headers = { Authorization: `Bearer ${(await owner.auth.getSession()).data.session?.access_token}` }
    const ask = async (path: string, init = {}) =>
      (await fetch(`${server.origin}/rest/v1/${path}`, { headers, ...init })).status
    const row = (addresses: string) => ({ method: 'POST', body: `{"full_name": "Deep", "addresses": ${addresses}}` })
    expect(await ask('customers', row(nested(50)))).toBe(201)
    for (const depth of [6_000, 1_000_000]) expect(await ask('customers', row(nested(depth))), `${depth}`).toBe(400)
    expect(await ask(`customers?addresses=cs.${nested(7_000)}`)).toBe(400)
    expect(await ask(`customers?or=(${'or('.repeat(2_000)}id.is.null${')'.repeat(2_000)})`)).toBe(400)
    expect(await ask('jobs?select=customers(jobs(customers(jobs(id))))')).toBe(400)
    // Of two values under one name only the last is what was sent.
    const hidden = (depth: number) => `{"a": ${nested(depth)}, "a": 1}`
    for (const method of ['POST', 'PATCH']) {
      const body = `{"notes": ${nested(6_000)}, "addresses": ${hidden(6_000)}, "notes": "Twice"}`
      expect(await ask('customers?full_name=eq.Deep', { method, body })).toBeLessThan(300)
    }
    expect(await ask(`customers?addresses=cs.${hidden(7_000)}`)).toBe(200)
    expect((await owner.from('customers').select('id').eq('full_name', 'Deep')).data).toHaveLength(1)
  })

  it('understands groups of conditions, lists and quoted values', async () => {
    const me = EMPLOYEE.tech
    const mine = await owner.from('jobs').select('id').or(`assigned_to.eq.${me},assigned_employee_ids.cs.{${me}}`)
    const seen = await tech.from('jobs').select('id')
    expect(mine.data?.length).toBeGreaterThan(0)
    expect(mine.data).toEqual(seen.data)

    const all = (await owner.from('payments').select('id, payment_method')).data ?? []
    const notCard = await owner
      .from('payments')
      .select('id')
      .or('payment_method.is.null,payment_method.neq."Gift card"')
    expect(notCard.data).toHaveLength(all.filter((payment) => payment.payment_method !== 'Gift card').length)

    const names = ["Siobhán O'Keefe", 'Nora Whitfield', 'x,y)']
    const found = await owner.from('customers').select('full_name').in('full_name', names).order('full_name')
    expect(found.data?.map((row) => row.full_name)).toEqual(['Nora Whitfield', "Siobhán O'Keefe"])
    expect((await owner.from('customers').select('id').in('id', [])).data).toEqual([])
  })

  it('takes escaped wildcards of a pattern as plain characters', async () => {
    await owner.from('customers').insert([
      { full_name: 'Under_score', email: 'a_b@example.com' },
      { full_name: 'Other', email: 'axb@example.com' },
    ])
    const found = async (pattern: string) =>
      (await owner.from('customers').select('email').ilike('email', pattern)).data?.map((row) => row.email)
    expect(await found('A\\_b@example.com')).toEqual(['a_b@example.com'])
    expect(await found('a_b@example.com')).toHaveLength(2)
    expect(await found('\\%b@example.com')).toEqual([])
  })

  it('never answers more than 1,000 rows, and the rest by range', async () => {
    const events = Array.from({ length: 1010 }, (_, n) => ({ full_name: `Row ${String(n).padStart(4, '0')}` }))
    expect((await owner.from('customers').insert(events)).error).toBeNull()
    const rows = () => owner.from('customers').select('full_name').like('full_name', 'Row %').order('full_name')
    expect((await rows().limit(5000)).data).toHaveLength(1000)
    expect((await rows().range(1000, 1999)).data).toHaveLength(10)
    expect((await rows().range(3, 4)).data).toEqual([{ full_name: 'Row 0003' }, { full_name: 'Row 0004' }])
    const { count } = await owner
      .from('customers')
      .select('*', { count: 'exact', head: true })
      .like('full_name', 'Row %')
    expect(count).toBe(1010)
    const counted = (from: number) =>
      owner.from('customers').select('id', { count: 'exact' }).like('full_name', 'Row %').range(from, from)
    expect(await counted(1009)).toMatchObject({ count: 1010, data: [expect.any(Object)] })
    expect(await counted(1011)).toMatchObject({ status: 416, error: { code: 'PGRST103' } })
  })

  it('packs long answers for those who can read them', async () => {
    const { data } = await owner.auth.getSession()
    const read = async (encoding: string) => {
      const answer = await fetch(`${server.origin}/rest/v1/jobs?select=*`, {
        headers: {
          authorization: `Bearer ${data.session?.access_token}`,
          'x-tovrena-business': 'demo',
          'accept-encoding': encoding,
        },
      })
      return { packed: answer.headers.get('content-encoding'), body: await answer.json() }
    }
    const plain = await read('identity')
    expect(plain.packed).toBeNull()
    expect(await read('gzip, br;q=0')).toEqual({ packed: 'gzip', body: plain.body })
    expect(await read('gzip, deflate, br')).toEqual({ packed: 'br', body: plain.body })
  })

  it('gives one row, none or an error when one is asked for', async () => {
    const one = (id: string) => owner.from('customers').select('id').eq('id', id)
    expect((await one(CUSTOMER.nora).maybeSingle()).data).toEqual({ id: CUSTOMER.nora })
    expect(await one(EMPLOYEE.tech).maybeSingle()).toMatchObject({ data: null, error: null })
    expect(await one(EMPLOYEE.tech).single()).toMatchObject({ status: 406, error: { code: 'PGRST116' } })
  })
})

describe('what a request may not do', () => {
  it.each([
    ['a value', (db: Client) => db.from('customers').select('id').eq('full_name', "x' or '1'='1")],
    ['a list', (db: Client) => db.from('customers').select('id').in('full_name', ["x'); drop table jobs; --"])],
    ['a group', (db: Client) => db.from('customers').select('id').or('full_name.eq."\') or true --"')],
  ])('%s stays a value', async (_, ask) => {
    expect(await ask(owner)).toMatchObject({ error: null, data: [] })
  })

  it.each([
    ['filter', 'customers?id"=id or "id=eq.1'],
    ['column', 'customers?select=id,(select password_hash from auth.users)'],
    ['column', 'customers?select=password_hash'],
    ['order', 'customers?order=id;drop table jobs'],
    ['order', 'customers?order=(select 1).asc'],
    ['limit', 'customers?limit=1;drop table jobs'],
    ['embedded table', 'customers?select=id,users(*)'],
    ['operator', 'customers?id=eq).x'],
    ['table', 'auth.users'],
    ['table', 'pg_authid'],
  ])('a %s that does not exist is refused: %s', async (_, path) => {
    const { data } = await owner.auth.getSession()
    const answer = await fetch(`${server.origin}/rest/v1/${path}`, {
      headers: { authorization: `Bearer ${data.session?.access_token}`, 'x-tovrena-business': 'demo' },
    })
    expect([400, 404]).toContain(answer.status)
    expect(await answer.json()).toMatchObject({ code: expect.any(String), message: expect.any(String) })
  })

  it('changes all rows at once', async () => {
    const { data } = await owner.auth.getSession()
    const answer = await fetch(`${server.origin}/rest/v1/customers`, {
      method: 'PATCH',
      headers: { authorization: `Bearer ${data.session?.access_token}`, 'x-tovrena-business': 'demo' },
      body: '{"notes":"all"}',
    })
    expect(answer.status).toBe(400)
  })

  it('reads or changes another business', async () => {
    const both = await server.signIn('harbor.owner', 'demo')
    expect((await both.from('jobs').select('id')).data).toEqual([])
    const guest = server.client('demo')
    expect((await guest.from('customers').select('id')).data).toEqual([])
    expect(await guest.from('customers').insert({ ...demo, full_name: 'x' })).toMatchObject({ status: 401 })
  })
})

describe('writing', () => {
  it('hands back the rows in the order in which they were sent, each with its own defaults', async () => {
    const rows = [{ full_name: 'C', stage: 'lead' }, { full_name: 'A' }, { full_name: 'B', receive_reminders: false }]
    const { data } = await owner.from('customers').insert(rows, { defaultToNull: false }).select()
    expect(data?.map((row) => [row.full_name, row.stage, row.receive_reminders])).toEqual([
      ['C', 'lead', true],
      ['A', null, true],
      ['B', null, false],
    ])
  })

  it('changes only the sent columns of a row that stands', async () => {
    const key = { ...demo, job_id: JOB.todayConfirmed, employee_id: EMPLOYEE.tech }
    const save = (values: object) =>
      owner
        .from('job_pay')
        .upsert({ ...key, ...values }, { onConflict: 'job_id,employee_id' })
        .select('hourly_rate, tip_amount')
    await save({ hourly_rate: 30.5 })
    expect((await save({ tip_amount: 12 })).data).toEqual([{ hourly_rate: 30.5, tip_amount: 12 }])
  })

  it('applies groups of conditions to the returned rows as well, as older hosted services do', async () => {
    const confirm = (select: string) =>
      owner
        .from('jobs')
        .update({ status: 'Confirmed' })
        .eq('id', JOB.todayConfirmed)
        .or('status.eq.Confirmed,status.eq.Quote')
        .select(select)
    expect(await confirm('id')).toMatchObject({
      status: 400,
      error: { code: '42703', message: 'column jobs.status does not exist' },
    })
    expect((await confirm('id,status')).data).toHaveLength(1)
  })

  it('says nothing about changes that hit no row, and tells what was refused', async () => {
    const update = (db: Client) => db.from('jobs').update({ notes: 'x' }).eq('id', EMPLOYEE.tech)
    expect(await update(owner)).toMatchObject({ status: 204, error: null })
    expect(await update(owner).select()).toMatchObject({ status: 200, data: [] })
    expect(await update(owner).select().single()).toMatchObject({ status: 406 })
    expect(await owner.from('employee_pay').insert({ ...demo, employee_id: JOB.todayConfirmed })).toMatchObject({
      status: 409,
      error: { code: '23503', message: 'Not found.', details: expect.stringContaining('employee_id'), hint: null },
    })
    const twice = { ...demo, email: 'Tech@example.com', role: 'Technician' }
    const duplicate = await owner.from('employees').insert(twice)
    expect(duplicate).toMatchObject({ status: 409, error: { message: expect.stringContaining('duplicate') } })
    expect(await tech.from('employees').insert({ ...twice, email: 'new@example.com' })).toMatchObject({ status: 403 })
    expect(await owner.from('customers').insert({ no_such: 1 })).toMatchObject({ status: 400 })
  })
})

describe('procedures', () => {
  it('answer rows, one object, a plain value or nothing', async () => {
    expect((await owner.rpc('my_businesses')).data).toEqual([expect.objectContaining({ business_id: 'demo' })])
    expect((await owner.rpc('get_business_prefs')).data).toMatchObject({ locale_prefs: expect.any(Object) })
    expect((await owner.rpc('push_enabled')).data).toBe(true)
    expect(await owner.rpc('push_set_enabled', { p_on: false })).toMatchObject({ status: 204, error: null })
    expect((await owner.rpc('push_enabled')).data).toBe(false)
  })

  it('that are unknown or refuse answer with an error', async () => {
    expect(await owner.rpc('no_such_procedure')).toMatchObject({ status: 404, error: { code: 'PGRST202' } })
    expect(await owner.rpc('push_set_enabled', { p_off: 1 })).toMatchObject({ status: 404 })
    const refused = await tech.rpc('set_past_due_prefs', { p: {} })
    expect(refused).toMatchObject({ status: 400, error: { code: 'P0001', message: 'You may not do this.' } })
  })
})

describe('broken requests', () => {
  it.each([
    ['unreadable JSON', '{"full_name":', 400],
    ['a list of texts', '["a"]', 400],
    ['a body that is too large', `{"notes":"${'x'.repeat(11 * 1024 * 1024)}"}`, 413],
  ])('%s', async (_, body, status) => {
    const { data } = await owner.auth.getSession()
    const headers = { authorization: `Bearer ${data.session?.access_token}`, 'x-tovrena-business': 'demo' }
    const answer = await fetch(`${server.origin}/rest/v1/customers`, { method: 'POST', headers, body })
    expect(answer.status).toBe(status)
    expect(await answer.json()).toMatchObject({ message: expect.any(String) })
  })

  it('test switches hold for the next matching request, or until they are cleared', async () => {
    await server.control('switches', { 'rest:shops': '500', 'rpc:push_enabled': '403!' })
    const shops = () => owner.from('shops').select('id')
    expect((await shops()).status).toBe(500)
    expect((await shops()).status).toBe(200)
    expect((await owner.rpc('push_enabled')).status).toBe(403)
    expect((await owner.rpc('push_enabled')).status).toBe(403)
    await fetch(`${server.origin}/local/v1/switches`, { method: 'DELETE' })
    expect((await owner.rpc('push_enabled')).status).toBe(200)
  })
})

describe('one request keeps nobody waiting for minutes', () => {
  const many = <Row>(count: number, row: Row) => Array<Row>(count).fill(row)
  const event = { title: 'Yoga', event_date: '2026-01-05', repeat_rule: { freq: 'daily', until: '2035-01-05' } }
  const saveLines = (count: number, name = 'Wash') =>
    owner.rpc('job_save_items', { p_job: JOB.quote, p_items: many(count, { kind: 'addon', name }), p_removed: [] })

  it.each([
    [
      'At most 5000 rows can be written at once.',
      () => tech.from('activity_log').insert(many(5001, { entity: 'job', action: 'x', message: 'x' })),
    ],
    ['A job can have at most 500 lines.', () => saveLines(501)],
    [
      'A job can have at most 500 lines.',
      async () => {
        expect((await saveLines(300)).error).toBeNull()
        return saveLines(300, 'Wax')
      },
    ],
    [
      'A customer can have at most 500 contacts.',
      () => owner.rpc('customer_contacts_save', { p_customer: CUSTOMER.nora, p_contacts: many(501, { name: 'Bo' }) }),
    ],
    [
      'These notes are too long to be added.',
      () => owner.rpc('notes_add', { p_table: 'jobs', p_id: JOB.quote, p_known: many(501, 'Dog'), p_typed: 'Cat' }),
    ],
    [
      'This event holds too much text to be repeated so often. Shorten its notes.',
      () => owner.rpc('event_save', { p_event: { ...event, notes: 'x'.repeat(50_000) }, p_scope: 'one' }),
    ],
  ])('%s', async (message, ask) => {
    expect((await ask()).error?.message).toBe(message)
  })
})
