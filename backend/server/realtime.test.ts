import { afterAll, beforeAll, expect, it } from 'vitest'
import { CUSTOMER, EMPLOYEE, JOB } from '../seed/ids.ts'
import { type Client, type TestServer, testServer } from './test-server.ts'

let server: TestServer
beforeAll(async () => {
  server = await testServer('test')
})
afterAll(() => server.close())

type Heard = { eventType: string; new: Record<string, unknown> }

async function listen(client: Client, business: string, table = 'jobs'): Promise<Heard[]> {
  const heard: Heard[] = []
  const options = { event: '*', schema: 'public', table, filter: `business_id=eq.${business}` } as const
  await new Promise<void>((ready, refused) => {
    client
      .channel(`test-${business}`)
      .on('postgres_changes', options, (change) => heard.push(change as unknown as Heard))
      .subscribe((state, error) => (state === 'SUBSCRIBED' ? ready() : error && refused(error)))
  })
  return heard
}

async function until(done: () => boolean): Promise<void> {
  for (let tries = 0; tries < 100 && !done(); tries++) await new Promise((next) => setTimeout(next, 20))
  expect(done()).toBe(true)
}

it('tells of new and changed rows, but only to people who may read them', async () => {
  const clients = await Promise.all(['owner', 'tech', 'contractor', 'harbor.owner'].map((name) => server.signIn(name)))
  const [owner, tech, contractor, stranger] = await Promise.all(clients.map((client) => listen(client, 'demo')))
  const guest = await listen(server.client(), 'demo')

  const writer = await server.signIn('manager', 'demo')
  const job = { customer_id: CUSTOMER.nora, title: 'New one', assigned_to: EMPLOYEE.tech }
  const { data } = await writer.from('jobs').insert(job).select('id').single()
  await until(() => owner!.length > 0 && tech!.length > 0)
  expect(owner![0]).toMatchObject({ eventType: 'INSERT', new: { id: data!.id, title: 'New one', business_id: 'demo' } })

  await writer.from('jobs').update({ title: 'Renamed' }).eq('id', data!.id)
  await until(() => owner!.some((change) => change.eventType === 'UPDATE' && change.new.title === 'Renamed'))
  expect([...contractor!, ...stranger!, ...guest]).toEqual([])

  // A refused change was never there.
  const before = owner!.length
  await writer.from('jobs').update({ price_override: -1 }).eq('id', JOB.quote)
  await writer.from('jobs').update({ title: 'Last' }).eq('id', data!.id)
  await until(() => owner!.length > before)
  expect(owner!.slice(before).every((change) => change.new.id === data!.id)).toBe(true)
  await Promise.all(clients.map((client) => client.removeAllChannels()))
})

it('goes on after a reset', async () => {
  const client = await server.signIn('owner', 'demo')
  const heard = await listen(client, 'demo')
  expect((await server.control('reset', { seed: 'test' })).status).toBe(200)
  expect(
    (await client.from('jobs').update({ title: 'After' }).eq('id', JOB.todayConfirmed).select('id')).data,
  ).toHaveLength(1)
  await until(() => heard.some((change) => change.new.title === 'After'))
  await client.removeAllChannels()
})
