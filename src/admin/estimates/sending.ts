import { logActivity } from '../../shared/business/activity-log.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { linkTo } from '../../shared/business/customer-links.ts'
import { publishEstimate, type SentEstimate } from '../../shared/business/estimates.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { callFunction } from '../../shared/platform/server-functions.ts'
import { estimateLetter } from '../../shared/rules/invoices/estimates.ts'
import { skippedText } from '../../shared/rules/messages/sms.ts'

/** How an estimate reaches its customer. */

export type Channel = 'email' | 'sms' | 'both' | 'copy'

/** The ids of the messages of one sending: tried again under the same ones, only what did not go out is sent. */
export interface MessageIds {
  email: string
  text: string
}

/** Sends the estimate's link, or just makes it, and answers with it. */
export async function sendEstimate(id: string, channel: Channel, ids: MessageIds): Promise<string> {
  const estimate = await publishEstimate(id)
  const link = await linkTo('estimate', estimate.public_token)
  const byEmail = channel === 'email' || channel === 'both'
  const byText = channel === 'sms' || channel === 'both'
  if (byEmail) await email(estimate, ids.email)
  if (byText) await text(estimate, ids.text, byEmail)

  const { proposal_number: ref } = estimate
  const to = [byEmail && estimate.customer_email, byText && estimate.customer_phone].filter(Boolean).join(' and ')
  const done = to ? `sent to ${to}` : 'link created (copied to send by hand)'
  logActivity('proposal', 'sent', { id, ref }, `Estimate ${ref} ${done}`)
  return link
}

async function email(estimate: SentEstimate, id: string): Promise<void> {
  const call = { action: 'estimate_link', businessId: BUSINESS_ID, id, data: estimateLetter(estimate) }
  await callFunction(db, 'send-email', call, { fallback: 'The email was not sent.', errorInAnswer: true })
}

async function text({ id: proposalId }: SentEstimate, id: string, emailed: boolean): Promise<void> {
  const failure = emailed ? 'Emailed, but the text was not sent' : 'The text was not sent'
  const call = { action: 'estimate_link', businessId: BUSINESS_ID, id, data: { proposalId } }
  const options = { fallback: 'The text was not sent.', errorInAnswer: true }
  const { sent, skipped } = await callFunction(db, 'send-sms', call, options).catch((error) => {
    throw new Error(emailed ? `${failure}: ${messageOf(error)}` : messageOf(error))
  })
  if (!sent) throw new Error(`${failure} (${skippedText(skipped)}).`)
}
