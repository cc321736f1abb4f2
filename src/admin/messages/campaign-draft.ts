/*
 * Keeps the one campaign being written and sends it. The page and the recipient list both read and
 * change `draft`, then redraw. From it finalText and chosenRecipients work out what would go out
 * and to whom, canSend decides from those whether it may, and sendCampaign asks, sends, clears
 * what was sent and reads the lists again.
 */
import { BUSINESS_ID, smsOn } from '../../shared/business/backend.ts'
import { sendMessage } from '../../shared/business/once.ts'
import { failureText } from '../../shared/platform/rows.ts'
import type { Answer } from '../../shared/platform/server-functions.ts'
import { CAMPAIGN_LIMIT, campaignText } from '../../shared/rules/messages/sms.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { holdTyped } from '../../shared/ui/layers/typed.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { redraw } from '../core/views.ts'
import { lists, loadLists, type Recipient } from './campaign-lists.ts'

/** The campaign that is being written, and how it goes out. */

export type Kind = 'informational' | 'promotional'

export const draft = {
  kind: 'informational' as Kind,
  text: '',
  /** Ids of customers. Only those who still agree count. */
  ticked: new Set<string>(),
  isSending: false,
}

holdTyped('a campaign', () => draft.text.trim())

export const finalText = () => campaignText(draft.kind, draft.text.trim())

/**
 * A tick counts only while its customer is in the loaded list. Until that list is there the result
 * is empty, and so nothing can be sent.
 */
export const chosenRecipients = (): Recipient[] => (lists.recipients ?? []).filter(({ id }) => draft.ticked.has(id))

/**
 * The limit applies to the final text, with whatever campaignText adds to it. A message that fits
 * as typed can thus still be too long.
 */
export function canSend(): boolean {
  const { length } = finalText()
  return smsOn() && !draft.isSending && length > 0 && length <= CAMPAIGN_LIMIT && chosenRecipients().length > 0
}

export const customersCount = (count: number) => `${count.toLocaleString()} ${count === 1 ? 'customer' : 'customers'}`

export async function sendCampaign(): Promise<void> {
  if (!canSend()) return
  const typed = draft.text
  // Text, kind and customers are fixed before the question, so what is sent is what the person was
  // asked about.
  const customerIds = chosenRecipients().map(({ id }) => id)
  const data = { category: draft.kind, body: typed.trim(), customerIds }
  const isSure = await TovrenaEditSheet.confirm({
    title: `Send this text now to ${customersCount(customerIds.length)}?`,
    message: finalText(),
    confirmLabel: 'Send now',
  })
  // Looked at again because another send may have started while the question was open.
  if (!isSure || draft.isSending) return

  draft.isSending = true
  redraw()
  try {
    const call = { action: 'send', businessId: BUSINESS_ID, data }
    tell(await sendMessage('send-campaign', call, { fallback: 'The text message request failed.' }))
    // What was written or chosen meanwhile belongs to the next one.
    if (draft.text === typed) draft.text = ''
    // Ticks made during the sending stay; only those that went along with this call are taken
    // away.
    for (const id of customerIds) draft.ticked.delete(id)
    await loadLists()
  } catch (error) {
    showToast(failureText('', error), 'error')
  } finally {
    // Runs after a failure too, so the button comes back. Text and ticks are still there then if
    // the request itself failed, ready for another try.
    draft.isSending = false
    redraw()
  }
}

function tell(answer: Answer): void {
  // A number that is missing or unreadable counts as 0. With 8 sent, 2 skipped and none failed,
  // the last branch says "Sent to 8 · 2 skipped (STOP or limit)".
  const [sent, skipped, failed, recipients] = ['sent', 'skipped', 'failed', 'recipients'].map(
    (name) => Number(answer[name]) || 0,
  ) as [number, number, number, number]
  if (answer.duplicate) {
    showToast('This text already went to these customers in the last 24 hours — it was not sent again.', 'error')
  } else if (answer.queued) {
    showToast(`Sending to ${customersCount(recipients)}… The result shows under Sent.`, 'success')
  } else {
    const parts = [
      `Sent to ${sent}`,
      skipped > 0 && `${skipped} skipped (STOP or limit)`,
      failed > 0 && `${failed} failed`,
    ]
    showToast(parts.filter(Boolean).join(' · '), failed > 0 ? 'error' : 'success')
  }
}
