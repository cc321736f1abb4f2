import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { SERVICE } from '../identity.ts'
import { EMPLOYEE, seedId } from '../seed/ids.ts'
import { Staff } from './staff.ts'

const ANN = seedId(90, 1)
const BO = seedId(90, 2)
const STRANGER = '+17325550199'

let staff: Staff
beforeAll(async () => {
  staff = await Staff.open()
  await staff.db.exec(`
    insert into customers (id, business_id, full_name, phone) values
      ('${ANN}', 'demo', 'Ann', '(732) 555-0151'), ('${BO}', 'demo', 'Bo', '732.555.0152');
    insert into jobs (business_id, customer_id, assigned_to) values ('demo', '${ANN}', '${EMPLOYEE.tech}')`)
})
afterAll(() => staff.db.close())

const receive = (from: string, body: string, id: string | null = null) =>
  staff.value(SERVICE, `select app.receive_text('demo', $1, $2, null, $3)`, [from, body, id])
type Person = Parameters<Staff['who']>[0]
const unread = (name: Person) => staff.value(staff.who(name), 'select sms_unread_count()')
const threads = (name: Person, most = 300) =>
  staff.rows(staff.who(name), 'select thread_key as key, last_body as last, unread from sms_thread_list($1)', [most])

describe('conversations with customers', () => {
  it('find their customer, and each person has their own unread count', async () => {
    await receive('7325550151', 'Hello')
    await receive('+17325550151', 'Are you there?')
    await receive('+17325550152', 'Hi')
    await receive(STRANGER, 'Who is this?')
    const all = [
      { key: STRANGER, last: 'Who is this?', unread: 1 },
      { key: BO, last: 'Hi', unread: 1 },
      { key: ANN, last: 'Are you there?', unread: 2 },
    ]
    expect(await threads('manager')).toEqual(all)
    // Technicians see the customers of their own jobs.
    expect(await threads('tech')).toEqual([all[2]])
    expect(await threads('tech2')).toEqual([])

    await staff.value(staff.who('manager'), 'select sms_mark_read($1)', [ANN])
    expect([await unread('manager'), await unread('owner'), await unread('tech')]).toEqual([2, 4, 2])
    // However long the list is, what is counted can be found.
    expect(await threads('manager', 1)).toEqual(all.slice(0, 2))
    await receive('7325550151', 'Still here')
    expect(await unread('manager')).toBe(3)
  })

  it('of a blocked number count nothing until it is let in again', async () => {
    const block = 'select sms_set_block($1, $2)'
    await staff.value(staff.who('manager'), block, ['(732) 555-0199', true])
    expect(await unread('manager')).toBe(2)
    await expect(staff.value(staff.who('tech'), block, [STRANGER, false])).rejects.toThrow('You may not do this.')
    await expect(staff.value(staff.who('owner'), block, ['555-0199', true])).rejects.toThrow('not a phone number')
    await staff.value(staff.who('manager'), block, [STRANGER, false])
    expect(await unread('manager')).toBe(3)
  })

  it('of an unknown number go on with the customer who gets it', async () => {
    const [number, customer] = ['+17325550177', seedId(90, 3)]
    await receive(number, 'Do you come to Port Ellery?')
    await staff.value(staff.who('manager'), 'select sms_mark_read($1)', [number])
    await staff.rows(
      staff.who('owner'),
      `insert into customers (id, full_name, phones) values ($1, 'Cy', '[{"number": "732-555-0177"}]')`,
      [customer],
    )
    expect((await threads('manager'))[0]).toEqual({ key: customer, last: 'Do you come to Port Ellery?', unread: 0 })
    expect((await threads('owner'))[0]).toMatchObject({ key: customer, unread: 1 })
    await staff.rows(null, 'delete from customers where id = $1', [customer])
    await staff.rows(null, 'delete from sms_messages where phone = $1', [number])
  })

  it('are starred by those who see them', async () => {
    const star = 'select sms_set_star($1, true)'
    await staff.value(staff.who('tech'), star, [ANN])
    await expect(staff.value(staff.who('tech'), star, [BO])).rejects.toThrow('Not found.')
    expect(await staff.rows(staff.who('owner'), 'select thread_key, starred from sms_thread_flags')).toEqual([
      { thread_key: ANN, starred: true },
    ])
  })

  it('obey STOP and START, and keep a text that arrives twice once', async () => {
    const optedOut = () =>
      staff.value(null, 'select opted_out_at is not null from sms_opt_outs where phone = $1', [STRANGER])
    expect(await receive(STRANGER, ' Stop. ', 'SM1')).toMatchObject({ keyword: 'stop', repeated: false })
    expect(await receive(STRANGER, ' Stop. ', 'SM1')).toMatchObject({ keyword: 'stop', repeated: true })
    expect(await optedOut()).toBe(true)
    expect(await receive(STRANGER, 'Please stop by at noon')).toMatchObject({ keyword: null })
    expect(await receive(STRANGER, 'START')).toMatchObject({ keyword: 'start' })
    expect(await optedOut()).toBe(false)
    for (const words of ['Cancel 3:00?', 'Cancel?', 'End: 5 pm', 'Yes', 'start'])
      expect(await receive(STRANGER, words), words).toMatchObject({ keyword: null })
    expect(await optedOut()).toBe(false)
    expect(await receive(STRANGER, 'Opt out')).toMatchObject({ keyword: 'stop' })
    expect(await staff.value(null, `select count(*)::int from sms_messages where provider_id = 'SM1'`)).toBe(1)
    await expect(staff.value(staff.who('owner'), `select app.receive_text('demo', '1', '')`)).rejects.toThrow('denied')
  })
})

describe('team chat', () => {
  const send = (from: Person, to: keyof typeof EMPLOYEE, body: string, photo: string | null = null) =>
    staff.value(staff.who(from), 'select team_send($1, $2, $3)', [EMPLOYEE[to], body, photo])
  const chats = (name: Person) =>
    staff.rows(
      staff.who(name),
      'select thread_key as key, last_body as last, last_sender as by, unread, mine from team_thread_list(300)',
    )

  it('is read by the two people and, without counting, by managers', async () => {
    await send('tech2', 'tech', 'Got the keys?')
    const answer = await send('tech2', 'tech', 'Hello?')
    expect(answer).toMatchObject({
      sender_id: EMPLOYEE.tech2,
      recipient_id: EMPLOYEE.tech,
      body: 'Hello?',
      media: null,
    })
    const chat = { key: `t:${EMPLOYEE.tech}:${EMPLOYEE.tech2}`, last: 'Hello?', by: EMPLOYEE.tech2 }
    expect(await chats('tech')).toEqual([{ ...chat, unread: 2, mine: true }])
    expect(await chats('tech2')).toEqual([{ ...chat, unread: 0, mine: true }])
    expect(await chats('manager')).toEqual([{ ...chat, unread: 0, mine: false }])
    expect(await chats('contractor')).toEqual([])

    const mark = 'select team_mark_read($1)'
    const count = 'select team_unread_count()'
    await staff.value(staff.who('manager'), mark, [EMPLOYEE.tech2])
    expect(await staff.value(staff.who('tech'), count)).toBe(2)
    await staff.value(staff.who('tech'), mark, [EMPLOYEE.tech2])
    expect(await staff.value(staff.who('tech'), count)).toBe(0)
  })

  it.each([
    ['an empty message', 'tech2', ' ', null, 'Write a message'],
    ['oneself', 'tech', 'Hi', null, 'to yourself'],
    ['a former colleague', 'former', 'Hi', null, 'no longer active'],
    ['another business', 'harborOwner', 'Hi', null, 'Not found.'],
    ["somebody else's photo", 'tech2', '', `demo/team/${EMPLOYEE.manager}/1.jpg`, 'photo'],
  ] as const)('refuses %s', async (_, to, body, photo, message) => {
    await expect(send('tech', to, body, photo)).rejects.toThrow(message)
  })

  it('with an id goes out once, and never under the id of another message', async () => {
    const id = randomUUID()
    const sent = (body: string) =>
      staff.value(staff.who('tech'), 'select team_send($1, $2, null, $3)', [EMPLOYEE.tech2, body, id])
    expect(await sent('On my way')).toEqual(await sent('On my way'))
    await expect(sent('Something else')).rejects.toThrow('already made with other details')
    expect(await staff.rows(null, `select from team_messages where body = 'On my way'`)).toHaveLength(1)
  })

  it('keeps a photo as a list', async () => {
    const photo = `demo/team/${EMPLOYEE.tech}/1.jpg`
    expect(await send('tech', 'tech2', '', photo)).toMatchObject({ body: '', media: [photo] })
  })
})
