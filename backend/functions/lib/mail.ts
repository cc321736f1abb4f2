import type { Transaction } from '@electric-sql/pglite'
import { mailSender, STANDARD_ADDRESS } from '../../../src/shared/rules/messages/mail-sender.ts'
import { type Call, Refusal } from '../call.ts'
import { type Business, requireApproved } from './business.ts'
import { LIMIT, waitInTurn } from './texts.ts'

const SERVICE_ADDRESS = process.env.VITE_MAIL_SENDER || STANDARD_ADDRESS

export interface Mail {
  to: string
  /** Sent by a person and not by the business itself, whose notices are as many as their reasons. */
  byStaff?: boolean
  subject: string
  /** Paragraphs; empty ones are left out. */
  body: readonly (string | false | null | undefined)[]
}

export type MailResult = { sent: true } | { error: string }

/** A name may have several lines. In a mail's head, the second one would be a line of its own. */
const oneLine = (text: string) => text.replace(/\s+/g, ' ')

/** Commas and the like would end the name of a sender that is not quoted. */
function quoted(name: string): string {
  return /[()<>[\]:;@\\,."]/.test(name) ? `"${name.replace(/["\\]/g, '\\$&')}"` : name
}

function senderOf(business: Business) {
  const { name, address, replyTo } = mailSender(business, SERVICE_ADDRESS)
  return { from: `${quoted(oneLine(name))} <${address}>`, reply_to: replyTo }
}

async function checkLimit(tx: Transaction, { business_id }: Business, to: string): Promise<void> {
  await waitInTurn(tx, business_id, to.toLowerCase())
  const { rows } = await tx.query<{ full: boolean }>(
    `select count(*) >= $3 as full from app.outbox where kind = 'email' and business_id = $1
      and lower(to_address) = lower($2) and created_at > now() - make_interval(mins => $4)`,
    [business_id, to, LIMIT.messages, LIMIT.minutes],
  )
  if (rows[0]?.full) throw new Refusal(400, 'This address got many emails just now. Try again in a few minutes.')
}

/** The local back end sends nothing: mails end in the outbox. */
export async function trySendMail(call: Call, business: Business, mail: Mail): Promise<MailResult> {
  requireApproved(business)
  const outcome = call.switches.take('email')
  if (outcome === 'fail') throw new Refusal(502, 'The email could not be sent.')
  if (outcome === 'error200') return { error: 'The email service refused this email.' }
  await call.db.transaction(async (tx) => {
    if (mail.byStaff) await checkLimit(tx, business, mail.to)
    await tx.query(
      `insert into app.outbox (kind, to_address, subject, body, payload, business_id)
        values ('email', $1, $2, $3, $4, $5)`,
      [
        mail.to,
        oneLine(mail.subject),
        [...mail.body, business.name].filter(Boolean).join('\n\n'),
        JSON.stringify(senderOf(business)),
        business.business_id,
      ],
    )
  })
  return { sent: true }
}

export async function sendMail(call: Call, business: Business, mail: Mail): Promise<void> {
  const result = await trySendMail(call, business, mail)
  if ('error' in result) throw new Refusal(502, result.error)
}

/** Tells of what is paid and stored. Were a failure to reach the customer, they would pay again. */
export async function tellByMail(call: Call, business: Business, mail: Mail): Promise<boolean> {
  try {
    await sendMail(call, business, mail)
    return true
  } catch (error) {
    console.error('A mail about something done did not go out:', error)
    return false
  }
}
