import { createHash } from 'node:crypto'
import { listOf } from '../../src/shared/rules/stored.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { type Business, businessOf } from './lib/business.ts'
import { byAction, dataOf, id, text } from './lib/fields.ts'
import type { Customer } from './lib/jobs.ts'
import { callerWith } from './lib/people.ts'
import { find } from './lib/rows.ts'
import { sendText } from './lib/texts.ts'

/** More recipients than this are not waited for. */
const ANSWERED_AT_ONCE = 25
const OPT_OUT = ' Reply STOP to opt out.'

interface Campaign {
  id: string
  body: string
  recipients: Customer[]
}

/** Keeps the campaign, unless the same text went to the same customers within a day. */
async function begin(call: Call, business: Business, category: string, body: string, recipients: Customer[]) {
  const ids = recipients.map((customer) => customer.id).sort()
  const key = createHash('sha256')
    .update(JSON.stringify([body, ids]))
    .digest('hex')
  return call.db.transaction(async (tx) => {
    // Of two requests at once, the second has to see the first.
    await tx.query('select pg_advisory_xact_lock(hashtext($1))', [`campaign ${business.business_id}`])
    const { rows } = await tx.query<{ id: string }>(
      `insert into sms_campaigns (business_id, category, body, recipient_count, recipients_key)
      select $1, $2, $3, $4, $5 where not exists (
        select from sms_campaigns
        where business_id = $1 and recipients_key = $5 and created_at > now() - interval '24 hours'
      ) returning id`,
      [business.business_id, category, body, ids.length, key],
    )
    return rows[0]?.id
  })
}

async function deliver(call: Call, business: Business, campaign: Campaign) {
  const counts = { sent: 0, skipped: 0, failed: 0 }
  for (const { id: customerId, phone } of campaign.recipients) {
    const message = { to: phone, body: campaign.body, action: 'campaign', customerId }
    const result = await sendText(call, business, message)
    if ('sent' in result) counts.sent++
    else if ('failed' in result) counts.failed++
    else counts.skipped++
    await call.db.query('update sms_campaigns set sent_count = $2 where id = $1', [campaign.id, counts.sent])
  }
  await call.db.query(`update sms_campaigns set status = 'done' where id = $1`, [campaign.id])
  return counts
}

async function send(call: Call): Promise<object> {
  const business = await businessOf(call.db, call.body.businessId)
  await callerWith(call, business.business_id, 'manager')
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

  const campaignId = await begin(call, business, category, body, recipients)
  if (!campaignId) return { duplicate: true }
  const needsOptOut = category === 'promotional' && !/reply stop/i.test(body)
  const campaign = { id: campaignId, body: needsOptOut ? body + OPT_OUT : body, recipients }
  if (recipients.length > ANSWERED_AT_ONCE) {
    deliver(call, business, campaign).catch((error) => console.error('Campaign broke off:', error))
    return { queued: true, recipients: recipients.length }
  }
  return deliver(call, business, campaign)
}

export default byAction({ send }) satisfies ServerFunction
