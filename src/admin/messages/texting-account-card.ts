/*
 * Draws the Twilio part of the texting settings: a connect form while there is no account, or the
 * on/off switch and a test message once there is one, plus the button that disconnects. Nothing is
 * remembered here; status and note come in as arguments, and what happened goes back through the
 * AccountPane. Requests run inside pane.act, which shows the button as busy and turns an uncaught
 * failure into a toast. Account requests hand the status they get back to pane.take, which draws
 * the pane anew from it.
 */
import { html, type TemplateResult } from 'lit-html'
import { BUSINESS_ID } from '../../shared/business/backend.ts'
import { sendMessage } from '../../shared/business/once.ts'
import { failureText } from '../../shared/platform/rows.ts'
import { formatPhoneUS, toE164 } from '../../shared/rules/values/phone.ts'
import { switchRow } from '../../shared/ui/fields/switch.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { rows } from '../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { manageAccount, type TextingStatus } from './texting-calls.ts'

const PROVIDER_CONSOLE = 'https://console.twilio.com/'

/**
 * The pane in texting.ts supplies these. While one request runs, act starts no other and just
 * redraws. Take replaces the status and, without a note, clears the old one; say changes the note
 * alone.
 */
export interface AccountPane {
  /** Runs a request with its button shown as busy, and tells when it failed. */
  act(button: HTMLElement, work: () => Promise<void>): Promise<void>
  take(status: TextingStatus, note?: string): void
  say(note: string): void
}

/**
 * A null status means the account could not be asked, which is not the same as not connected: the
 * form is still offered, but without a badge, and connectForm is told through isKnown.
 */
export function accountCard(status: TextingStatus | null, note: string, pane: AccountPane): TemplateResult {
  return status?.connected
    ? card({ title: 'Twilio', actions: badge('Connected', 'ok') }, connected(status, note, pane))
    : card({ title: 'Twilio', actions: status && badge('Not connected') }, connectForm(status !== null, note, pane))
}

function connected({ phone, enabled }: TextingStatus, note: string, pane: AccountPane): TemplateResult {
  // When the request fails, neither the new status nor the success toast is reached, and act
  // reports the error.
  const turn = async (on: boolean) => {
    pane.take(await manageAccount('set_enabled', { enabled: on }))
    showToast(on ? 'Text messages on' : 'Text messages off', 'success')
  }
  return html`<p class="muted tx-about">Texts go out from <strong>${formatPhoneUS(phone)}</strong> in your own Twilio account.</p>
    <p class="status-line" role="status">${note}</p>
    ${rows(
      switchRow({
        id: 'tx-enabled',
        label: 'Send text messages',
        checked: enabled,
        onChange: (on) => pane.act(document.getElementById('tx-enabled')!, () => turn(on)),
      }),
    )}
    <form class="flow tx-line" @submit=${(event: SubmitEvent) => submit(event, pane, sendTest)}>
      ${TovrenaEditSheet.field({
        id: 'tx-test',
        label: 'Send a test to',
        type: 'tel',
        attrs: { name: 'to', placeholder: '(555) 123-4567', autocomplete: 'off' },
      })}
      <button type="submit" class="btn">Send test</button>
    </form>`
}

function connectForm(isKnown: boolean, note: string, pane: AccountPane): TemplateResult {
  // Handles its own failures, so that they stand as a note beside the fields instead of reaching
  // the toast in act.
  const connect = async (fields: FormData) => {
    // Spaces picked up in pasting are trimmed, so a field of blanks counts as empty below.
    const [accountSid, authToken, phone] = ['sid', 'token', 'phone'].map((name) => String(fields.get(name)).trim())
    if (!accountSid || !authToken || !phone) {
      return pane.say('Paste the Account SID, the Auth Token and your Twilio number.')
    }
    // An earlier error must not stay in view while the new attempt runs.
    pane.say('')
    try {
      const status = await manageAccount('connect', { accountSid, authToken, phone })
      // The answer normally switches the card to its connected form, and the note moves there with
      // it as the next step.
      pane.take(status, 'Connected ✓ — turn on "Send text messages" when you are ready.')
    } catch (error) {
      pane.say(failureText('', error))
    }
  }
  // Shared by the SID and the token, to keep the browser from filling in or spell-checking them.
  const secret = { autocomplete: 'off', spellcheck: 'false' }
  return html`<p class="muted tx-about">
      ${
        isKnown
          ? html`Texts are sent from <strong>your own</strong> Twilio number. In the
              <a href=${PROVIDER_CONSOLE} target="_blank" rel="noopener">Twilio Console</a> copy the
              <strong>Account SID</strong> and <strong>Auth Token</strong> (Account Info), and the phone number you bought.`
          : 'Could not check the Twilio connection. You can still connect it below.'
      }
    </p>
    <form class="stack-3 tx-connect" @submit=${(event: SubmitEvent) => submit(event, pane, connect)}>
      ${TovrenaEditSheet.field({
        id: 'tx-sid',
        label: 'Account SID',
        attrs: { ...secret, name: 'sid', placeholder: 'AC…' },
      })}
      ${TovrenaEditSheet.field({
        id: 'tx-token',
        label: 'Auth Token',
        type: 'password',
        attrs: { ...secret, name: 'token' },
      })}
      ${TovrenaEditSheet.field({
        id: 'tx-phone',
        label: 'Twilio phone number',
        type: 'tel',
        attrs: { name: 'phone', placeholder: '(888) 555-0000' },
      })}
      <p class="fld-err" role="alert">${note}</p>
      <button type="submit" class="btn btn-primary">Connect Twilio</button>
    </form>`
}

/** What is typed here stays in its fields: the token must not outlive them. */
function submit(event: SubmitEvent, pane: AccountPane, work: (fields: FormData) => Promise<void>): void {
  // Without this the browser would send the form itself, reloading the page and putting the named
  // fields, the token among them, into its address.
  event.preventDefault()
  // The browser clears currentTarget once the event has been handled, so the form is taken now,
  // before anything waits.
  const form = event.currentTarget as HTMLFormElement
  void pane.act(form.querySelector<HTMLElement>('[type="submit"]')!, () => work(new FormData(form)))
}

/**
 * Runs as the work of submit; a rejected request is left for act to show.
 */
async function sendTest(fields: FormData): Promise<void> {
  const to = String(fields.get('to'))
  // The conversion only tests the number here; the text goes out as it was typed.
  if (!toE164(to)) return showToast('Enter a US mobile number.', 'error')
  const call = { action: 'test', businessId: BUSINESS_ID, data: { to } }
  // A request that succeeds can still have sent nothing, and then skipped holds the reason.
  const { sent, skipped } = await sendMessage('send-sms', call, { fallback: 'The text message request failed.' })
  if (sent) showToast('Test sent', 'success')
  else showToast(`Not sent: ${skipped}`, 'error')
}

export function disconnectButton(pane: AccountPane): TemplateResult {
  const disconnect = async ({ currentTarget }: Event) => {
    // The confirmation below waits for the person, and by then the event no longer knows its
    // button; this reference does.
    const button = currentTarget as HTMLElement
    const isSure = await TovrenaEditSheet.confirm({
      title: 'Disconnect Twilio?',
      message: 'No texts are sent or received in the app until you connect it again.',
      confirmLabel: 'Disconnect',
      danger: true,
    })
    // Act starts only after the confirmation, so an open question does not block other requests,
    // and a refusal sends none.
    if (isSure) await pane.act(button, async () => pane.take(await manageAccount('disconnect', {})))
  }
  return html`<button type="button" class="btn btn-danger-text" @click=${disconnect}>Disconnect Twilio</button>`
}
