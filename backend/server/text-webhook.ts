import { createHmac, timingSafeEqual } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { secretsOf } from '../functions/lib/secrets.ts'
import { SERVICE } from '../identity.ts'
import type { Backend } from './backend.ts'
import { inboundText } from './customers/inbound-text.ts'
import { type Answer, Failure, MEGABYTE, readBody } from './http.ts'

/** The provider signs the address it was given and every field, in the order of their names. */
export function signatureOf(token: string, address: string, fields: URLSearchParams): string {
  const sorted = [...fields].sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0))
  return createHmac('sha1', token)
    .update(address + sorted.flat().join(''))
    .digest('base64')
}

function isSigned(req: IncomingMessage, expected: string): boolean {
  const given = Buffer.from(String(req.headers['x-twilio-signature'] ?? ''))
  return given.length === expected.length && timingSafeEqual(given, Buffer.from(expected))
}

/** `/webhooks/sms/<business>`: the texting provider reports a customer's text. */
export async function textWebhook(backend: Backend, req: IncomingMessage, businessId: string): Promise<Answer> {
  if (req.method !== 'POST') throw new Failure(405, 'Texts are reported with POST.')
  const fields = new URLSearchParams((await readBody(req, MEGABYTE)).toString('utf8'))
  const db = await backend.data.open
  const { twilio_auth_token } = await secretsOf(db, businessId)
  const address = `${backend.origin()}/webhooks/sms/${businessId}`
  if (!twilio_auth_token || !isSigned(req, signatureOf(twilio_auth_token, address, fields)))
    throw new Failure(403, 'The signature is not valid.')

  // Pictures stay with the provider: the local server fetches nothing from outside, so the text tells where they are.
  const pictures = [...fields].filter(([name]) => /^MediaUrl\d+$/.test(name)).map(([, url]) => url)
  const body = {
    businessId,
    from: fields.get('From'),
    body: [fields.get('Body'), ...pictures].filter(Boolean).join('\n'),
    messageId: fields.get('MessageSid'),
  }
  await inboundText({ db, body, caller: SERVICE, switches: backend.switches, origin: backend.origin() })
  return { status: 200, headers: { 'Content-Type': 'text/xml' }, body: '<Response/>' }
}
