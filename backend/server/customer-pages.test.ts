/*
 * Drives the pay and booking pages as a browser would: it fetches their HTML, posts their fields
 * as a form and looks for the sentences that the customer would read. A server with the 'demo'
 * seed is shared by the tests. Where a sentence isn't proof enough, the stored bookings are read
 * back through a signed-in owner.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { TOKEN } from '../seed/ids.ts'
import { type TestServer, testServer } from './test-server.ts'

let server: TestServer
beforeAll(async () => {
  server = await testServer('demo')
})
afterAll(() => server.close())

const open = async (path: string) => (await fetch(server.origin + path)).text()

/**
 * URLSearchParams makes fetch send the fields form-encoded, as an HTML form does, so every value
 * arrives as text, amounts included.
 */
async function fill(path: string, fields: Record<string, string>, headers = {}): Promise<string> {
  const answer = await fetch(server.origin + path, { method: 'POST', headers, body: new URLSearchParams(fields) })
  return answer.text()
}

it('a newcomer pays an invoice by its link as the customer would', async () => {
  const path = `/pay/?token=${TOKEN.invoicePastDue}`
  const page = await open(path)
  expect(page).toContain('Amount due: $283.99')
  // What the customer saw is what is charged.
  expect(page).toContain('name="amount" value="283.99"')
  // Enter in a field presses the first button of its form, which must not be the one that pays.
  const comment = page.split('<form').find((form) => form.includes('name="body"'))
  expect(comment?.match(/<button/g)).toHaveLength(1)
  const pay = { call: 'pay', token: TOKEN.invoicePastDue, step: 'pay' }
  // This post and the declined one must come before the successful one: neither may lower what is
  // due, so the last step still settles the full $283.99 and leaves $0.00.
  expect(await fill(path, pay, { 'Sec-Fetch-Site': 'cross-site' })).toContain('Open this page itself.')
  expect(await fill(path, { ...pay, step: 'fail' })).toContain('The card was declined.')
  expect(await fill(path, pay)).toContain('Thank you.')
  expect(await open(path)).toContain('Amount due: $0.00')
  expect(await fill(path, pay)).toContain('Nothing is due on this invoice.')
})

it('bookings ask for what the business offers', async () => {
  const path = '/booking/?b=demo'
  const page = await open(path)
  expect(page).toContain('<option value="9:00 AM">')
  expect(page).not.toContain('Member Wash')
  const members = await open(`${path}&cat=members`)
  expect(members).toContain('Member Wash')
  expect(members).not.toContain('Ceramic Coating')
  // It offers no times.
  expect(await open('/booking/?b=harbor')).toMatch(/No bookings are taken online right now(?!.*<form)/s)
  const booking = { call: 'booking', businessId: 'demo', full_name: 'Ada <b>', service_date: '2031-01-06' }
  expect(await fill(path, { ...booking, service_time: '3:15 AM' })).toContain('This time is not offered.')
  // The hidden "form" value is read from one opened page and sent twice at the same time, like a
  // double click. Both posts are thanked, but one booking may exist afterwards, which the owner's
  // query checks.
  const pressed = { ...booking, service_time: '9:00 AM', form: /name="form" value="(.+?)"/.exec(await open(path))![1]! }
  for (const answer of await Promise.all([fill(path, pressed), fill(path, pressed)])) {
    expect(answer).toContain('Thank you.')
  }
  const owner = await server.signIn('owner')
  const { data } = await owner.from('bookings').select('id').eq('full_name', booking.full_name)
  expect(data).toHaveLength(1)

  // What the page doesn't ask for isn't the customer's to say.
  const { id: service_id } = (
    await owner.from('business_services').select('id').eq('package', 'premium').limit(1).single()
  ).data!
  // The extra fields in the next post claim a subtotal of 1, no deposit and one add-on. The stored
  // row must show the service's own price, a deposit above zero and no add-ons.
  const cheap = { ...booking, full_name: 'Bo', email: 'bo@example.com', service_id, service_time: '1:00 PM' }
  expect(await fill(path, { ...cheap, subtotal: '1', deposit: '0', addons: '[{}]' })).toContain('Thank you.')
  const stored = await owner.from('bookings').select('subtotal,deposit,addons').eq('full_name', 'Bo').single()
  expect(stored.data).toMatchObject({ addons: null })
  expect(stored.data!.subtotal).toBeGreaterThan(100)
  expect(stored.data!.deposit).toBeGreaterThan(0)
  // 1,001 letters is one more than the limit, so this catches a bound that is off by one.
  expect(await fill(path, { ...cheap, address: 'x'.repeat(1001) })).toContain('Use at most 1,000 letters')
})

// 'sms/inbound' does exist among the customer calls, so the refusal has to come from the page's
// own choice of forms, not from an unknown name.
it('a page carries out no other call than its forms have', async () => {
  expect(await fill('/booking/', { call: 'sms/inbound', body: 'STOP' })).toContain('There is no such form.')
})
