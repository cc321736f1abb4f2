/*
 * Publishes an estimate and brings it to the customer by email, by text or as a link. Both ways
 * begin with publishEstimate, since the link and the letter are made from the row it returns.
 * Sending then runs inside once, emails before it texts, and logs the activity last, so a failure
 * on the way leaves no entry.
 */
import { logActivity, logLine } from '../../shared/business/activity-log.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { linkTo } from '../../shared/business/customer-links.ts'
import { publishEstimate } from '../../shared/business/estimates.ts'
import { once } from '../../shared/business/once.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import { findCustomer } from '../../shared/business/store.ts'
import { isUnanswered, messageOf } from '../../shared/platform/rows.ts'
import { callFunction, FunctionError } from '../../shared/platform/server-functions.ts'
import { estimateLetter } from '../../shared/rules/invoices/estimates.ts'
import { skippedText } from '../../shared/rules/messages/sms.ts'

/** How an estimate reaches its customer. */

export type Channel = 'email' | 'sms' | 'both'

/** Makes the estimate's link, for people who send it themselves. */
export async function estimateLink({ id, proposalNumber: ref }: ProposalRecord): Promise<string> {
  const done = `Estimate ${ref} link created (copied to send by hand)`
  const { public_token } = await publishEstimate(id, logLine('proposal', 'sent', { id, ref }, done))
  return linkTo('estimate', public_token)
}

/** Tried again under the same id, only what did not go out is sent. */
export async function sendEstimate(proposalId: string, channel: Channel, ownId: string): Promise<void> {
  const estimate = await publishEstimate(proposalId)
  const { proposal_number: ref, customer_email, customer_phone } = estimate
  const contacts = findCustomer(estimate.customer_id)?.contacts
  const letter = estimateLetter(
    estimate,
    contacts?.find(({ id }) => id === estimate.contact_id),
  )
  // Each test rules out only the other channel, so 'both' makes the two of them true.
  const isMailed = channel !== 'sms'
  const isTexted = channel !== 'email'
  const send = async (id: string) => {
    const call = { action: 'estimate_link', businessId: BUSINESS_ID, id }
    if (isMailed) await email({ ...call, data: letter })
    // Reached only if the email did not fail. The text is told whether an email went out, so that
    // its error can say so.
    if (isTexted) await text({ ...call, data: { proposalId } }, isMailed)
    const to = [isMailed && customer_email, isTexted && customer_phone].filter(Boolean).join(' and ')
    logActivity('proposal', 'sent', { id: proposalId, ref }, `Estimate ${ref} sent to ${to}`, id)
  }
  await once(['estimate', channel, letter, customer_phone], send, ownId)
}

async function email(call: object): Promise<void> {
  await callFunction(db, 'send-email', call, { fallback: 'The email was not sent.', errorInAnswer: true })
}

async function text(call: object, isMailed: boolean): Promise<void> {
  const failure = isMailed ? 'Emailed, but the text was not sent' : 'The text was not sent'
  const options = { fallback: 'The text was not sent.', errorInAnswer: true }
  const { sent, skipped } = await callFunction(db, 'send-sms', call, options).catch((error) => {
    // A 409 or a missing answer leaves open what became of the text, so those errors pass on
    // unchanged. Other failures after an email are reworded to say that the email did go out.
    const isUndecided = error instanceof FunctionError && error.status === 409
    throw isMailed && !isUndecided && !isUnanswered(error) ? new Error(`${failure}: ${messageOf(error)}`) : error
  })
  // The call can succeed without a text being sent. That counts as a failure as well, with the
  // reason for skipping in the message.
  if (!sent) throw new Error(`${failure} (${skippedText(skipped)}).`)
}
