/*
 * Opens a sheet with the server's wording of a text and sends that text when the person confirms.
 * `prepare` gathers details if asked to, fetches a preview and only then enables the button;
 * `send` repeats the call without the preview flag. Both work on the variables of `openTextSheet`,
 * and `open` keeps late answers from touching a closed sheet.
 */
import './schedule.css'
import { html } from 'lit-html'
import { sendMessage } from '../business/once.ts'
import { askAgain } from '../platform/ask-again.ts'
import type { Db } from '../platform/client.ts'
import { isUnanswered, messageOf } from '../platform/rows.ts'
import { callFunction } from '../platform/server-functions.ts'
import { skippedText } from '../rules/messages/sms.ts'
import { showToast } from '../ui/layers/toast.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'

/** A text about a job that the server words. The person reads it before it goes out, but cannot change it. */
export interface TextSheetOptions {
  db: Db
  businessId: string
  action: 'on_my_way' | 'ready_for_pickup'
  jobId: string
  customerName?: string | null
  title: string
  sendLabel: string
  sentNote: string
  /** Finds out first what the text shall tell. */
  gather?: { note: string; details: () => Promise<object> }
  onSent?: () => void
}

export function openTextSheet(options: TextSheetOptions): void {
  const { action, businessId, jobId, gather } = options
  // `prepare` adds the gathered details here, so the preview and the text that goes out are built
  // from the same data.
  let data: object = { jobId }
  let text = gather?.note ?? PREPARING
  let state: 'waiting' | 'ready' | 'failed' = 'waiting'
  let open = true

  const sheet = TovrenaEditSheet.open({
    title: options.title,
    saveLabel: options.sendLabel,
    busyLabel: 'Sending…',
    // Nothing can be typed here, so closing loses no input.
    isDirty: () => false,
    body: () => html`
      <p>Texts ${options.customerName || 'the customer'} from the business number.</p>
      <p class="ts-text ts-${state}" aria-live="polite">${text}</p>
    `,
    onSave: send,
    onClose: () => {
      open = false
    },
  })
  // Stays disabled until a preview has arrived, so that no text goes out unread.
  sheet.setSaveDisabled(true)
  void prepare()

  function show(newText: string, newState = state): void {
    text = newText
    state = newState
    sheet.redraw()
  }

  async function prepare(): Promise<void> {
    if (gather) {
      data = { ...data, ...(await gather.details()) }
      if (!open) return
      // On a repeat after a failure the state is still `failed`, and its message stays until there
      // is a new answer.
      if (state === 'waiting') show(PREPARING)
    }
    try {
      const call = { action, businessId, data: { ...data, preview: true } }
      const { body } = await callFunction(options.db, 'send-sms', call, { fallback: "Couldn't prepare the message." })
      if (!open) return
      show(typeof body === 'string' ? body : '', 'ready')
      // An empty preview, or an answer that is no string, leaves the button disabled: there is
      // nothing to read.
      if (!text) return
      sheet.setSaveDisabled(false)
      sheet.saveBtn.focus({ preventScroll: true })
    } catch (error) {
      if (!open) return
      // Only the first failure raises a toast. Failures of later repeats just renew the text in
      // the sheet.
      if (state === 'waiting') showToast(messageOf(error), 'error')
      show(messageOf(error), 'failed')
      // A repeat runs `prepare` from its start, so details such as the drive are gathered anew.
      askAgain(error, () => open && prepare())
    }
  }

  async function send(): Promise<false | undefined> {
    try {
      const call = { action, businessId, data }
      const failure = { fallback: 'The text message request failed.' }
      // The minutes to arrival are other ones a moment later, but it is the same text.
      const { sent, skipped } = await sendMessage('send-sms', call, failure, [action, jobId])
      // Thrown inside the `try`, so a refusal by the server ends like a failed call: with a toast,
      // and without `onSent`.
      if (!sent) throw new Error(refusal(skipped))
    } catch (error) {
      // Without an answer it is open whether the server acted, so the toast must not claim a
      // failure.
      showToast(isUnanswered(error) ? 'No answer. The text may have been sent.' : messageOf(error), 'error')
      return false
    }
    showToast(options.sentNote, 'success')
    options.onSent?.()
    return undefined
  }
}

const PREPARING = 'Preparing the message…'

/**
 * `opted_out` gets a sentence of its own. Without any reason the text is "Not sent (unknown)."
 */
const refusal = (reason: unknown) =>
  reason === 'opted_out'
    ? 'This customer replied STOP to texts.'
    : `Not sent (${reason ? skippedText(reason) : 'unknown'}).`
