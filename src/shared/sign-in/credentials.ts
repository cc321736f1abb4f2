import { html, type TemplateResult } from 'lit-html'
import { messageOf } from '../platform/rows.ts'

/** E-mail and password, the same wherever people sign in. */

export interface CredentialFields {
  /** Begins the ids of the fields. */
  id: string
  /** Begins the ids of the message and the button. */
  form: string
  /** The button's words, at rest and while it works. */
  button: string
  busyButton: string
  busy: boolean
  error: string
  /** The address that stands there first. */
  email?: string
}

const WRONG = 'Invalid email or password'

/** What people read after a failed try. Only the server's own refusal is about the password. */
export function failureText(error: unknown, wrong = WRONG): string {
  if ((error as { code?: unknown } | null)?.code === 'email_not_confirmed')
    return 'Confirm your email address first: open the link in the email that we sent you.'
  if (/invalid|credentials/i.test(messageOf(error))) return wrong
  return 'Could not sign in. Check your connection and try again.'
}

export function credentialFields({
  id,
  form,
  button,
  busyButton,
  busy,
  error,
  email,
}: CredentialFields): TemplateResult {
  return html`<div class="fld">
      <label for="${id}-email">Email</label>
      <input
        id="${id}-email"
        type="email"
        placeholder="Email address"
        autocomplete="username"
        autocapitalize="none"
        value=${email ?? ''}
      />
    </div>
    <div class="fld">
      <label for="${id}-password">Password</label>
      <input id="${id}-password" type="password" placeholder="Password" autocomplete="current-password" />
    </div>
    <p id="${form}-error" class="if-any si-error" role="alert">${error}</p>
    <button id="${form}-submit" class="btn btn-primary btn-block" ?disabled=${busy}>
      ${busy ? busyButton : button}
    </button>`
}

/** What was typed, without the spaces that come along when it is pasted. */
export function typedCredentials(form: HTMLElement, id: string): { email: string; password: string } {
  const value = (name: string) => form.querySelector<HTMLInputElement>(`#${id}-${name}`)!.value.trim()
  return { email: value('email'), password: value('password') }
}
