/*
 * Puts a reset-link panel behind a sign-in form and swaps the two, so that only one is visible at
 * a time. The panel's state lives in the closure of one call: handlers change the variables and
 * then call draw, since nothing redraws by itself. Sending goes through a request that turns its
 * outcome, good or bad, into the sentence shown as status.
 */
import './forgot-password.css'
import { html, render } from 'lit-html'
import { backEndFetch } from '../platform/back-end-fetch.ts'
import { isNative } from '../platform/native.ts'
import { BACKEND_URL, PUBLIC_KEY, PUBLIC_ORIGIN } from '../platform/settings.ts'
import { isMailAddress } from '../rules/values/text.ts'

/**
 * Adds "Forgot password?" under a sign-in form. It asks the sign-in service directly, so that it works even where the
 * page's own client does not. The answer never tells which addresses have an account.
 */
export function addForgotPassword(form: HTMLFormElement, signInEmail: HTMLInputElement): void {
  const place = document.createElement('div')
  form.after(place)

  let open = false
  let busy = false
  let status = ''

  const draw = () => {
    render(
      html`<button type="button" class="btn btn-text forgot-link btn-block" data-forgot-link ?hidden=${open} @click=${show}>
          Forgot password?
        </button>
        <div class="stack-3" data-forgot-panel ?hidden=${!open}>
          <p class="muted small">Enter your account email. We will send you a link to set a new password.</p>
          <div class="fld">
            <label for="fp-email">Email</label>
            <input id="fp-email" type="email" autocomplete="email" placeholder="Email address" @keydown=${sendOnEnter} />
          </div>
          <button type="button" class="btn btn-primary" ?disabled=${busy} @click=${send}>
            ${busy ? 'Sending…' : 'Send reset link'}
          </button>
          <button type="button" class="btn btn-text" @click=${leave}>Back to sign in</button>
          <p class="status-line" role="status" aria-live="polite">${status}</p>
        </div>`,
      place,
    )
  }
  draw()
  // Found only after the first draw has created it. Later draws keep the same element, and as the
  // template sets no value, what was typed survives them.
  const field = place.querySelector<HTMLInputElement>('#fp-email')!

  function turn(toPanel: boolean) {
    open = toPanel
    status = ''
    form.hidden = toPanel
    draw()
  }

  function show() {
    // An address typed in the sign-in form wins; if that is blank, what was entered here before
    // stays.
    field.value = signInEmail.value.trim() || field.value
    turn(true)
    // Must follow turn: a field in a hidden panel cannot take the focus.
    field.focus()
  }

  function leave() {
    turn(false)
    signInEmail.focus()
  }

  function sendOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter') return
    event.preventDefault()
    void send()
  }

  async function send() {
    // The Enter key gets here even while the button is disabled, so a second request has to be
    // stopped here.
    if (busy) return
    const email = field.value.trim()
    if (!isMailAddress(email)) {
      status = 'Enter a valid email address.'
      draw()
      return field.focus()
    }
    busy = true
    draw()
    // A failed call comes back as text and not as an exception, so busy is reset and the button
    // works again.
    status = await request(email)
    busy = false
    draw()
  }
}

async function request(email: string): Promise<string> {
  // Inside the phone shell the page's origin is a local one that no e-mail can link back to.
  const ownOrigin = !isNative && /^https?:$/.test(location.protocol)
  const redirect = `${ownOrigin ? location.origin : PUBLIC_ORIGIN}/reset-password/`
  try {
    // The redirect is a whole address inside a query value, hence the encoding.
    const answer = await backEndFetch(`${BACKEND_URL}/auth/v1/recover?redirect_to=${encodeURIComponent(redirect)}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', apikey: PUBLIC_KEY, Authorization: `Bearer ${PUBLIC_KEY}` },
      body: JSON.stringify({ email }),
    })
    // The only status told apart; the others share the sentence below with its "if".
    if (answer.status === 429) return 'Too many reset requests. Wait a few minutes and try again.'
    return `If an account exists for ${email}, a reset link is on its way. Check your inbox and spam folder.`
  } catch {
    return 'The reset link could not be sent. Check your connection and try again.'
  }
}
