/*
 * Connects the business's own Resend account and, once that is in use, shows its address and
 * offers to disconnect it. The form has no draft: connect reads the fields on submit, checks their
 * shape and passes them to manageSender through act. The end of the key is fetched separately and
 * kept by address.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { callManageEmailDomain } from '../../../../shared/business/backend.ts'
import { isMailAddress } from '../../../../shared/rules/values/text.ts'
import { collapsible } from '../../../../shared/ui/lists/collapsible.ts'
import { field } from '../../../../shared/ui/sheet/edit-sheet/fields.ts'
import { KeptAnswers } from '../../../core/kept-answers.ts'
import type { Settings } from '../../../core/slots/panes.ts'
import { act, type Fields, leaveButton, PLAIN, submitted } from './actions.ts'
import { manageSender } from './calls.ts'

/** The end of the sending key, by the address that it sends from. */
const keyHints = new KeptAnswers(async () => String((await callManageEmailDomain('status', {})).keyHint ?? ''))

/** What is typed here stays in its fields: the key must not outlive them. */
export function connectAccount(): TemplateResult {
  // novalidate turns off the browser's own messages, so the refusals from connect are the ones
  // shown beside the fields.
  return collapsible(
    { label: 'Already use Resend?' },
    html`<form id="set-own-key-connect" class="stack-4 pane-form" novalidate @submit=${submitted(connect)}>
      <p class="fld-help">
        Connect your own Resend account and your emails go out with it, from a domain you already verified there. We send
        you a test email first; nothing is saved unless it arrives.
      </p>
      <div class="pane-pair">
        ${field({
          id: 'set-own-key-api',
          label: 'Resend API key',
          type: 'password',
          attrs: { ...PLAIN, name: 'key', placeholder: 're_…' },
        })}
        ${field({
          id: 'set-own-key-from',
          label: 'Send from',
          type: 'email',
          attrs: { ...PLAIN, name: 'from', placeholder: 'bookings@yourbusiness.com' },
        })}
      </div>
      <button type="submit" id="set-own-key-connect-btn" class="btn">Test & connect</button>
    </form>`,
  )
}

async function connect(button: HTMLElement, fields: Fields): Promise<void> {
  const [apiKey, fromEmail] = [fields.of('key'), fields.of('from')]
  // Checks the shape only: re_ and at least eight characters without a space, so re_1234567 is
  // refused. Each refusal returns at once, which means a wrong key is reported before a wrong
  // address.
  if (!/^re_\S{8,}$/.test(apiKey)) return fields.refuse('key', 'Paste your Resend API key. It begins with re_.')
  if (!isMailAddress(fromEmail)) {
    return fields.refuse('from', 'Enter the address to send from, like bookings@yourbusiness.com.')
  }
  await act(
    button,
    () => manageSender('connect_own_key', { apiKey, fromEmail }),
    (sender) => `Connected. A test email was sent to your inbox from ${sender.fromEmail}.`,
  )
  // Hints are kept by address, so a new key for the same address would still show the end of the
  // old one. This waits for the call, because a hint fetched earlier could belong to the old key.
  keyHints.outdate(fromEmail)
}

export function ownAccount({ resend_from_email }: Settings): TemplateResult {
  // While there is no hint, the sentence simply leaves out the part about the key.
  const hint = keyHints.of(resend_from_email ?? '')
  return html`<p>
      Emails go out with your Resend account${hint ? ` (key ${hint})` : nothing} from ${resend_from_email}.
    </p>
    ${leaveButton({
      id: 'set-own-key-disconnect',
      label: 'Disconnect my Resend account',
      again: 'Press again to disconnect',
      leave: () => manageSender('disconnect_own_key', {}),
      done: 'Disconnected.',
    })}`
}
