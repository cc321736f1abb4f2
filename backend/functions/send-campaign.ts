import { campaignText } from '../../src/shared/rules/messages/sms.ts'
import { toE164 } from '../../src/shared/rules/values/phone.ts'
import { listOf } from '../../src/shared/rules/values/stored.ts'
import { type Call, Refusal } from './call.ts'
import { type Business, businessOf, requireApproved } from './lib/business.ts'
import { byAction, dataOf, id, text } from './lib/fields.ts'
import type { Customer } from './lib/jobs.ts'
import { sentOnce } from './lib/messages.ts'
import { callerWith } from './lib/people.ts'
import { type Database, find } from './lib/rows.ts'
import { sendText, type TextMessage } from './lib/texts.ts'

/** More recipients than this are not waited for. */
const ANSWERED_AT_ONCE = 25

interface Campaign {
  id: string
  /** As the customers read it. */
  text: string
  /** Whom the console offers: `readRecipients` in src/admin/messages/campaign-lists.ts. */
  recipients: Customer[]
}

/**
 * Keeps the campaign with the phones it goes to: each one once, and none that got the same text within a day. Answers
 * nothing when it already went to all who can be texted.
 */
async function begin(call: Call, business: string, category: string, body: string, chosen: Customer[]) {
  return call.db.transaction(async (tx): Promise<Campaign | null> => {
    // Of two requests at once, the second has to see the first.
    await tx.query('select pg_advisory_xact_lock(hashtext($1))', [`campaign ${business}`])
    const phonesOf = async (sql: string, values: string[]) =>
      new Set((await tx.query<{ phone: string }>(sql, values)).rows.map(({ phone }) => phone))
    const told = await phonesOf(
      `select unnest(phones) as phone from sms_campaigns
      where business_id = $1 and body = $2 and created_at > now() - interval '24 hours'`,
      [business, body],
    )
    const closed = await phonesOf(
      `select phone from sms_opt_outs where business_id = $1 and opted_out_at is not null
      union select phone from sms_blocks where business_id = $1`,
      [business],
    )
    const phones = new Set<string | null>(told)
    const recipients = chosen.filter(({ phone }) => {
      const number = toE164(phone)
      return !phones.has(number) && phones.add(number)
    })
    const isOpen = ({ phone }: Customer) => !closed.has(toE164(phone) ?? '')
    if (!recipients.some(isOpen) && recipients.length < chosen.length) return null
    const { rows } = await tx.query<{ id: string }>(
      `insert into sms_campaigns (business_id, category, body, recipient_count, phones)
      values ($1, $2, $3, $4, $5) returning id`,
      [business, category, body, chosen.length, recipients.map(({ phone }) => toE164(phone)).filter(Boolean)],
    )
    return rows[0] ? { id: rows[0].id, text: campaignText(category, body), recipients } : null
  })
}

/** Somebody may change their mind while a long campaign is on its way. */
async function stillAgrees(call: Call, customer: string): Promise<boolean> {
  return (await find(call.db, 'customers', 'id = $1 and sms_marketing_opt_in', [customer])).length > 0
}

/** The phones that got a campaign, which is asked as `c`; `$1` is its text. */
const REACHED = `select phone from sms_messages where business_id = c.business_id and phone = any (c.phones)
  and action = 'campaign' and body = $1 and created_at >= c.created_at and status not in ('failed', 'undelivered')`

async function deliver(call: Call, business: Business, { id, text, recipients }: Campaign) {
  const counts = { sent: 0, failed: 0 }
  try {
    for (const { id: customerId, phone } of recipients) {
      const message: TextMessage = { to: phone, body: text, action: 'campaign', customerId }
      const result = (await stillAgrees(call, customerId)) ? await sendText(call, business, message) : { skipped: '' }
      if ('failed' in result) counts.failed++
      if (!('sent' in result)) continue
      counts.sent++
      await call.db.query('update sms_campaigns set sent_count = sent_count + 1 where id = $1', [id])
    }
  } finally {
    await end(call.db, id, text)
  }
  return counts
}

/** Who did not get the text may be sent it again. */
async function end(db: Database, id: string, text: string): Promise<void> {
  await db.query(
    `update sms_campaigns c set status = 'done',
      (phones, sent_count) = (select coalesce(array_agg(phone), '{}'), count(*) from (${REACHED}) reached) where id = $2`,
    [text, id],
  )
}

interface CutOff {
  id: string
  business_id: string
  category: string
  body: string
  is_fresh: boolean
}

/**
 * For the start of the server: goes on with the campaigns that its end cut off, for those who did not get them. After an
 * hour it may be night, and it is left to people to send the text again.
 */
export async function goOnWithCampaigns(call: Call): Promise<void> {
  const { rows } = await call.db.query<CutOff>(
    `select *, created_at > now() - interval '1 hour' as is_fresh from sms_campaigns where status = 'sending'`,
  )
  for (const { id, business_id, category, body, is_fresh } of rows) {
    const text = campaignText(category, body)
    const left = await call.db.query<Customer>(
      `select distinct on (app.e164(customers.phone)) customers.* from customers join sms_campaigns c using (business_id)
        where c.id = $2 and $3 and app.e164(customers.phone) = any (c.phones)
          and customers.sms_marketing_opt_in and app.e164(customers.phone) not in (${REACHED})`,
      [text, id, is_fresh],
    )
    await deliver(call, await businessOf(call.db, business_id), { id, text, recipients: left.rows })
  }
}

async function send(call: Call): Promise<object> {
  const business = await businessOf(call.db, call.body.businessId)
  await callerWith(call, business.business_id, 'manager')
  requireApproved(business)
  const data = dataOf(call)
  const category = data.category === 'promotional' ? 'promotional' : 'informational'
  const body = text(data.body)
  if (!body) throw new Refusal(400, 'Write a message.')
  if (!business.twilio_enabled) throw new Refusal(400, 'Text messages are off.')
  const chosen = listOf(data.customerIds).map(id)
  const recipients = await find<Customer>(
    call.db,
    'customers',
    'business_id = $1 and id = any ($2) and sms_marketing_opt_in order by full_name, id',
    [business.business_id, chosen],
  )
  if (!recipients.length) throw new Refusal(400, 'None of these customers agreed to offers by text.')

  const campaign = await begin(call, business.business_id, category, body, recipients)
  if (!campaign) return { duplicate: true }
  if (recipients.length > ANSWERED_AT_ONCE) {
    deliver(call, business, campaign).catch((error) => console.error('Campaign broke off:', error))
    return { queued: true, recipients: recipients.length }
  }
  const { sent, failed } = await deliver(call, business, campaign)
  return { sent, skipped: recipients.length - sent - failed, failed }
}

const wentOut = (answer: object) => 'queued' in answer || ('sent' in answer && answer.sent !== 0)

export default sentOnce(byAction({ send }), wentOut)
