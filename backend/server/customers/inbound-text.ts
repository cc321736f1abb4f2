/*
 * Takes in a text that a customer sent to a business: pictures are stored first, then the database
 * records the message and says whether it was a keyword, and a keyword may get an automatic reply.
 * The reply is put into the outbox and also returned to the caller.
 */
import { randomUUID } from 'node:crypto'
import { formatPhoneUS, toE164 } from '../../../src/shared/rules/values/phone.ts'
import { listOf } from '../../../src/shared/rules/values/stored.ts'
import { type Call, Refusal } from '../../functions/call.ts'
import { type Business, businessOf } from '../../functions/lib/business.ts'
import { text } from '../../functions/lib/fields.ts'

/**
 * Captures the type and the base64 content. Anchored at both ends, so other formats or extra
 * characters don't match.
 */
const PICTURE = /^data:(image\/(?:jpeg|png|gif|webp));base64,([A-Za-z0-9+/=]+)$/

/** Pictures travel as data addresses and are kept like those that staff send. */
async function keepPictures(call: Call, business: Business): Promise<string[]> {
  const paths: string[] = []
  for (const picture of listOf(call.body.media)) {
    // Without a match the empty list leaves both undefined, and the request is refused.
    const [, type, content] = PICTURE.exec(text(picture)) ?? []
    if (!type || !content) throw new Refusal(400, '"media" is a list of pictures as data addresses.')
    // Cutting 6 characters removes "image/", so image/jpeg ends in .jpg and image/png in .png. The
    // random name keeps pictures from overwriting one another.
    const path = `${business.business_id}/sms/inbound/${randomUUID()}.${type.slice(6).replace('jpeg', 'jpg')}`
    await call.db.query(
      `insert into storage.objects (bucket, path, content_type, bytes) values ('message-photos', $1, $2, $3)`,
      [path, type, Buffer.from(content, 'base64')],
    )
    paths.push(path)
  }
  return paths
}

/**
 * An ordinary message has no keyword and gets null, which means no automatic reply. The help text
 * leaves out the call line when the business has no phone number.
 */
function keywordReply(business: Business, keyword: string | null): string | null {
  const help = business.phone ? ` Call ${formatPhoneUS(business.phone)} for help.` : ''
  if (keyword === 'stop')
    return `You are unsubscribed from ${business.name} and will get no more texts. Reply START to resume.`
  if (keyword === 'start') return `You will get texts from ${business.name} again. Reply STOP to opt out.`
  return keyword === 'help' ? `${business.name}:${help} Reply STOP to opt out.` : null
}

/** The texting provider reports a customer's text. */
export async function inboundText(call: Call) {
  const business = await businessOf(call.db, call.body.businessId)
  // A sender that can't be read as a phone number is kept as it was reported; only an empty one is
  // refused.
  const from = toE164(call.body.from) ?? text(call.body.from)
  if (!from) throw new Refusal(400, 'Say from which number the text comes.')
  // Comes before receive_text, which is given the paths of the stored pictures.
  const media = await keepPictures(call, business)
  const { rows } = await call.db.query<{
    received: { keyword: string | null; customer_id: string | null; repeated: boolean }
  }>('select app.receive_text($1, $2, $3, $4, $5) as received', [
    business.business_id,
    from,
    text(call.body.body),
    media.length ? JSON.stringify(media) : null,
    text(call.body.messageId) || null,
  ])
  const received = rows[0]?.received
  // A message that was reported before gets no second reply, and a business that isn't approved
  // sends none. The text has been handed to the database in either case.
  const isSilent = received?.repeated || business.status !== 'approved'
  const reply = isSilent ? null : keywordReply(business, received?.keyword ?? null)
  if (reply) {
    // The confirmation of a STOP is the one text that still goes out after it.
    await call.db.query(`insert into app.outbox (kind, to_address, body, business_id) values ('sms', $1, $2, $3)`, [
      from,
      reply,
      business.business_id,
    ])
  }
  return { customerId: received?.customer_id ?? null, reply }
}
