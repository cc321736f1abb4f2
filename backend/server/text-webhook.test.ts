/*
 * Posts signed form fields to the texting webhook of a running server, then reads the stored
 * messages as the business's owner. One server, started from the empty seed, serves the whole
 * file.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type TestServer, testServer } from './test-server.ts'
import { signatureOf } from './text-webhook.ts'

let server: TestServer
beforeAll(async () => {
  server = await testServer('empty')
})
afterAll(() => server.close())

it('takes a text that the business’s own provider account signed, and takes it once', async () => {
  const address = `${server.origin}/webhooks/sms/demo`
  // The order here is free, since `signatureOf` sorts by name: Body, From, MessageSid, To.
  const fields = new URLSearchParams({
    To: '+17325550100',
    From: '+17325550142',
    Body: 'Running late',
    MessageSid: 'SM1',
  })
  const report = (signature: string, to = address) =>
    fetch(to, { method: 'POST', body: fields, headers: { 'X-Twilio-Signature': signature } })
  const signed = signatureOf('local-texting-account', address, fields)

  expect((await report(signatureOf('another-token', address, fields))).status).toBe(403)
  expect((await report(signatureOf('', address, fields), `${server.origin}/webhooks/sms/harbor`)).status).toBe(403)
  // The repeat carries the same MessageSid and gets the same answer, so only the table can show
  // whether it was stored twice.
  for (const _ of [1, 2]) expect(await (await report(signed)).text()).toBe('<Response/>')

  const owner = await server.signIn('owner', 'demo')
  const { data } = await owner.from('sms_messages').select('phone,body,direction')
  // Exactly one row: a second copy of the text would fail this.
  expect(data).toEqual([{ phone: '+17325550142', body: 'Running late', direction: 'inbound' }])
})
