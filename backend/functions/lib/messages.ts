import { createHash } from 'node:crypto'
import type { Call, ServerFunction } from '../call.ts'
import type { Business } from './business.ts'
import { dataOf, id } from './fields.ts'
import { type Mail, sendMail } from './mail.ts'
import { once } from './once.ts'

/** What makes it another message. Figures in it, such as the minutes to arrival, may have changed when it is repeated. */
const WHAT = [
  'jobId',
  'customerId',
  'customerIds',
  'category',
  'invoiceId',
  'paymentId',
  'proposalId',
  'giftCardId',
  'codeId',
  'to',
  'toPhone',
  'customerEmail',
  'publicToken',
  'body',
  'mediaPath',
  'comment',
  'dueBy',
]

interface Message<Answer> {
  /** Where one request writes to several people, whom. */
  to?: string
  work: () => Promise<Answer>
  isSent: (answer: Answer) => boolean
}

/**
 * A message whose call carries an `id` goes out once, however often the call is repeated. Only what was sent counts:
 * after a refusal or a skipped message the same call tries again.
 */
function sendOnce<Answer extends object>(call: Call, { to, work, isSent }: Message<Answer>): Promise<Answer> {
  const { action, id: messageId } = call.body
  const { userId } = call.caller
  const data: Record<string, unknown> = { ...call.body, ...dataOf(call) }
  if (!messageId || !userId || data.preview === true) return work()
  const fields = WHAT.map((name) => data[name] ?? null)
  const what = createHash('sha256').update(JSON.stringify([action, ...fields, to]))
  return once(call.db, {
    key: `message ${id(messageId)} ${what.digest('hex')}`,
    work,
    // Rather twice than never, when the server broke off in between.
    againAfter: 2,
    isDone: isSent,
  })
}

const isSent = (answer: object) => 'sent' in answer && answer.sent === true

export function sentOnce(send: ServerFunction, wentOut = isSent): ServerFunction {
  return async (call) => sendOnce(call, { work: () => send(call), isSent: wentOut })
}

/** One of the letters that a request stands for. */
export async function sendMailOnce(call: Call, business: Business, mail: Mail): Promise<void> {
  await sendOnce(call, {
    to: mail.to,
    work: async () => {
      await sendMail(call, business, { ...mail, byStaff: true })
      return {}
    },
    isSent: () => true,
  })
}
