import type { Transaction } from '@electric-sql/pglite'
import type { TextAction } from '../../../src/shared/rules/messages/conversations.ts'
import { toE164 } from '../../../src/shared/rules/values/phone.ts'
import { type Call, Refusal } from '../call.ts'
import { type Business, requireApproved } from './business.ts'

/** No number and no address gets more than this from one business within some minutes. */
export const LIMIT = { messages: 10, minutes: 5 }

/** Messages to one number or address are counted one after the other, so that many at once don't pass the limit. */
export const waitInTurn = (tx: Transaction, businessId: string, to: string) =>
  tx.query('select pg_advisory_xact_lock(hashtext($1))', [`message ${businessId} ${to}`])

export interface TextMessage {
  /** In any form. */
  to: unknown
  body: string
  action: TextAction
  customerId?: string | null
  sentBy?: string
  /** A path in `message-photos`. */
  photo?: string
}

export type TextResult = { sent: true } | { skipped: string } | { failed: string }

/** Why the business can't text this number now, or null. */
async function obstacle(tx: Transaction, business: Business, phone: string | null): Promise<string | null> {
  if (!business.twilio_enabled || !business.twilio_phone) return 'texting off'
  if (!phone) return 'no phone'
  await waitInTurn(tx, business.business_id, phone)
  const { rows } = await tx.query<{ reason: string | null }>(
    `select case
        when exists (select from sms_blocks where business_id = $1 and phone = $2) then 'blocked'
        when exists (select from sms_opt_outs where business_id = $1 and phone = $2 and opted_out_at is not null)
          then 'opted_out'
        when (select count(*) from sms_messages where business_id = $1 and phone = $2 and direction = 'outbound'
          and created_at > now() - make_interval(mins => $3)) >= $4 then 'rate_limited'
      end as reason`,
    [business.business_id, phone, LIMIT.minutes, LIMIT.messages],
  )
  return rows[0]?.reason ?? null
}

/** Sends one text and keeps it in the conversation. A text that must not go out is skipped, which is no error. */
export async function sendText(call: Call, business: Business, message: TextMessage): Promise<TextResult> {
  requireApproved(business)
  const phone = toE164(message.to)
  const media = message.photo ? JSON.stringify([message.photo]) : null
  const queued = await call.db.transaction(async (tx) => {
    const reason = await obstacle(tx, business, phone)
    if (reason) return { skipped: reason }
    const outcome = call.switches.take('sms')
    if (outcome?.startsWith('skip:')) return { skipped: outcome.slice(5) }
    const { rows } = await tx.query<{ id: string }>(
      `insert into sms_messages (business_id, customer_id, phone, direction, body, status, action, sent_by, media)
        values ($1, $2, $3, 'outbound', $4, 'queued', $5, $6, $7) returning id`,
      [
        business.business_id,
        message.customerId ?? null,
        phone,
        message.body,
        message.action,
        message.sentBy ?? null,
        media,
      ],
    )
    return { id: rows[0]?.id, failed: outcome === 'fail' }
  })
  if (queued.skipped !== undefined) return { skipped: queued.skipped }
  const { id, failed } = queued
  if (!failed) {
    await call.db.query(
      `insert into app.outbox (kind, to_address, body, payload, business_id) values ('sms', $1, $2, $3, $4)`,
      [phone, message.body, JSON.stringify({ from: business.twilio_phone, media }), business.business_id],
    )
  }
  await call.db.query('update sms_messages set status = $2 where id = $1', [id, failed ? 'failed' : 'sent'])
  return failed ? { failed: 'The text could not be sent.' } : { sent: true }
}

/** The answer to a person who sent one message: it went out when it reached anybody. */
export function textAnswer(results: readonly TextResult[]): { sent: true } | { skipped: string } {
  if (results.some((result) => 'sent' in result)) return { sent: true }
  for (const result of results) if ('failed' in result) throw new Refusal(502, result.failed)
  const skipped = results.find((result) => 'skipped' in result)
  return { skipped: skipped?.skipped ?? 'no phone' }
}
