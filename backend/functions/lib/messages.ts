import { createHash } from 'node:crypto'
import type { Call, ServerFunction } from '../call.ts'
import { dataOf, id } from './fields.ts'
import { once } from './once.ts'

/** What makes it another message. Figures in it, such as the minutes to arrival, may have changed when it is repeated. */
const WHAT = [
  'jobId',
  'customerId',
  'invoiceId',
  'proposalId',
  'to',
  'toPhone',
  'customerEmail',
  'publicToken',
  'body',
  'mediaPath',
  'comment',
]

/**
 * A message whose call carries an `id` goes out once, however often the call is repeated. Only what was sent counts:
 * after a refusal or a skipped message the same call tries again.
 */
export function sentOnce(send: ServerFunction): ServerFunction {
  return async (call: Call) => {
    const { action, id: messageId } = call.body
    const { userId } = call.caller
    const data = dataOf(call)
    if (!messageId || !userId || data.preview === true) return send(call)
    const what = createHash('sha256').update(JSON.stringify([action, ...WHAT.map((name) => data[name] ?? null)]))
    return once(call.db, {
      key: `message ${userId} ${id(messageId)} ${what.digest('hex')}`,
      work: () => send(call),
      isDone: (answer) => 'sent' in answer && answer.sent === true,
    })
  }
}
