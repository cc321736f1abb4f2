/*
 * Drives the server's change feed end to end through clients that sign in, write rows and wait for
 * what their channels hear. The four tests share one server and run in order, so rows written by
 * one are still there for the next, until the last test resets the data. listen opens a channel
 * and returns an array that goes on filling after it has settled; until polls such an array. That
 * something was not heard is checked only after another message has arrived or a pause has passed.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { demoService } from '../seed/catalog.ts'
import { CUSTOMER, EMPLOYEE, JOB } from '../seed/ids.ts'
import { type Client, type TestServer, testServer } from './test-server.ts'

let server: TestServer
beforeAll(async () => {
  server = await testServer('test')
})
afterAll(() => server.close())

type Heard = { eventType: string; new: Record<string, unknown> }

/** Settled once the client hears the database's changes, which is later than its channel stands. */
async function listen(client: Client, business: string, table = 'changed_records'): Promise<Heard[]> {
  const heard: Heard[] = []
  const options = { event: '*', schema: 'public', table, filter: `business_id=eq.${business}` } as const
  // The subscription callback only reports errors here. Success is taken from the system message,
  // because a write made between the join and that message would go unheard and the test would
  // wait in vain.
  await new Promise<void>((ready, refused) => {
    client
      .channel(`test-${business}-${table}`)
      .on('postgres_changes', options, (change) => heard.push(change as unknown as Heard))
      .on('system', {}, ({ extension, status }) => extension === 'postgres_changes' && status === 'ok' && ready())
      .subscribe((_, error) => error && refused(error))
  })
  return heard
}

async function until(done: () => boolean): Promise<void> {
  // At most 100 waits of 20 ms, so about two seconds. The check after the loop makes a timeout
  // fail the test instead of letting it run on.
  for (let tries = 0; tries < 100 && !done(); tries++) await new Promise((next) => setTimeout(next, 20))
  expect(done()).toBe(true)
}

it('tells of new rows, but only to people who may read them', async () => {
  const clients = await Promise.all(['owner', 'tech', 'harbor.owner'].map((name) => server.signIn(name)))
  const [owner, tech, stranger] = await Promise.all(clients.map((client) => listen(client, 'demo', 'bookings')))
  // This client never signs in, so it listens as an anonymous reader with the same filter as the
  // others.
  const guest = await listen(server.client(), 'demo', 'bookings')
  const service_id = demoService('premium', 'Cars/Sedans').id
  const booking = {
    businessId: 'demo',
    full_name: 'Ann',
    phone: '(732) 555-0177',
    email: 'ann@example.com',
    service_id,
  }
  const when = { service_date: '2031-05-06', service_time: '10:00 AM', vehicle_type: 'Cars/Sedans' }
  expect((await server.control('booking', { ...booking, ...when })).status).toBe(200)
  await until(() => owner!.length > 0)
  expect(owner![0]).toMatchObject({ eventType: 'INSERT', new: { full_name: 'Ann', business_id: 'demo' } })
  // All four listeners asked for the same rows, so only the right to read them can account for the
  // silence of these three.
  expect([...tech!, ...stranger!, ...guest]).toEqual([])
  await Promise.all(clients.map((client) => client.removeAllChannels()))
})

it('names each record that is made, changed, given away or deleted, once a transaction and nothing else of it', async () => {
  const clients = await Promise.all(['tech', 'harbor.owner'].map((name) => server.signIn(name)))
  const [tech, stranger] = await Promise.all(clients.map((client) => listen(client, 'demo')))
  // splice(0) empties the very array that the channel callback pushes into, so each call returns
  // just what came since the last one.
  const seen = () => tech!.splice(0).map(({ eventType, new: { kind, id } }) => `${eventType} ${kind} ${id}`)
  const after = async (write: PromiseLike<{ error: unknown }>) => {
    expect((await write).error).toBeNull()
    await until(() => tech!.length > 0)
    // What is told once is not told again a moment later.
    await new Promise((next) => setTimeout(next, 100))
    return seen()
  }

  const writer = await server.signIn('owner', 'demo')
  const [id, contact] = [crypto.randomUUID(), crypto.randomUUID()]
  // Of the team's own jobs the first lines make a line of the log, too.
  const row = { id, customer_id: CUSTOMER.nora, assigned_to: EMPLOYEE.tech, source: 'online_booking' }
  const made = after(writer.from('jobs').insert(row))
  expect(await made).toEqual([`INSERT jobs ${id}`])
  // Two lines are saved in one call, yet a single message is expected, and it names the job they
  // belong to instead of the lines.
  const lines = [1, 2].map((n) => ({ kind: 'addon', name: `Line ${n}`, qty: 1, unit_price: n }))
  const jobChanged = [`UPDATE jobs ${id}`]
  expect(await after(writer.rpc('job_save_items', { p_job: id, p_items: lines }))).toEqual(jobChanged)
  const payment = { job_id: id, amount: 1, payment_method: 'Cash' }
  expect(await after(writer.from('payments').insert(payment))).toEqual(jobChanged)
  // The technician loses the job with this write and must still hear of it, or their page would go
  // on showing it.
  const others = { assigned_to: null, assigned_employee_ids: [] }
  expect(await after(writer.from('jobs').update(others).eq('id', id))).toEqual(jobChanged)
  const people = { p_customer: CUSTOMER.nora, p_contacts: [{ id: contact, name: 'Ann' }] }
  expect(await after(writer.rpc('customer_contacts_save', people))).toEqual([`UPDATE customers ${CUSTOMER.nora}`])

  const event = { new_id: crypto.randomUUID(), title: 'Secret', event_type: 'Other', event_date: '2031-05-06' }
  expect(await after(writer.rpc('event_save', { p_event: event, p_scope: 'one' }))).toEqual([
    `INSERT events ${event.new_id}`,
  ])
  // The type heard is that of the row in changed_records, not of the event. That row stays when
  // the event goes, so a deletion arrives as an UPDATE.
  expect(await after(writer.rpc('event_delete', { p_id: event.new_id, p_scope: 'one' }))).toEqual([
    `UPDATE events ${event.new_id}`,
  ])

  // A request becomes a customer and a job with its own id.
  expect(await after(writer.from('customers').insert({ id, full_name: 'Ann' }))).toEqual([`INSERT customers ${id}`])
  expect(await after(writer.from('jobs').update({ title: 'Hers' }).eq('id', id))).toEqual(jobChanged)

  // A refused change was never there.
  await writer.from('jobs').update({ price_override: -1 }).eq('id', JOB.quote)
  expect(await after(writer.from('jobs').update({ title: 'Last' }).eq('id', id))).toEqual(jobChanged)
  expect(stranger).toEqual([])

  const { data } = await writer.rpc('changed_lately', { p_seconds: 600 })
  const lately = (data as { id: string }[]).map((change) => change.id)
  expect(lately).toEqual(expect.arrayContaining([id, event.new_id, CUSTOMER.nora]))
  const { data: elsewhere } = await clients[1]!.rpc('changed_lately', { p_seconds: 600 })
  // The other business may have changes of its own; what counts is that none of them has an id
  // from the first list.
  expect((elsewhere as { id: string }[]).filter((change) => lately.includes(change.id))).toEqual([])
  await Promise.all(clients.map((client) => client.removeAllChannels()))
})

it('says that it hears again after the token of a page that slept had ended', async () => {
  const client = await server.signIn('owner', 'demo')
  const heard = await listen(client, 'demo')
  const again = vi.fn()
  // Added after listen has settled, so the first confirmation is past and only a later one is
  // counted.
  client.getChannels()[0]!.on('system', {}, ({ extension, status }) => again(extension, status))
  // Only Date is faked, two hours ahead, which ends the client's token. setTimeout keeps running,
  // and until depends on it.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 2 * 3_600_000 })
  try {
    // Signed in after the clock moved, so this token is valid at the new time while the listening
    // one is not.
    const writer = await server.signIn('manager', 'demo')
    await writer.from('jobs').update({ title: 'Unheard' }).eq('id', JOB.quote).throwOnError()
    await client.auth.refreshSession()
    await until(() => again.mock.calls.length > 0)
    // The change made while the token was ended is not sent later; the page learns from the
    // confirmation that it has to read again.
    expect(heard).toEqual([])
    expect(again).toHaveBeenCalledExactlyOnceWith('postgres_changes', 'ok')
    await writer.from('jobs').update({ title: 'Heard' }).eq('id', JOB.todayConfirmed).throwOnError()
    await until(() => heard.length > 0)
  } finally {
    // Runs after a failed check too, so that the next test does not start with a shifted clock.
    vi.useRealTimers()
    await client.removeAllChannels()
  }
})

it('goes on after a reset', async () => {
  const client = await server.signIn('owner', 'demo')
  const heard = await listen(client, 'demo')
  expect((await server.control('reset', { seed: 'test' })).status).toBe(200)
  expect(
    (await client.from('jobs').update({ title: 'After' }).eq('id', JOB.todayConfirmed).select('id')).data,
  ).toHaveLength(1)
  // Looks for one id instead of the first message, so other changes heard around the reset do not
  // matter.
  await until(() => heard.some((change) => change.new.id === JOB.todayConfirmed))
  await client.removeAllChannels()
})
