import './sign-in.css'
import { html, render } from 'lit-html'
import { pushLayer } from '../ui/layers/layers.ts'
import { rememberOpener } from '../ui/layers/opener.ts'
import { logo } from '../ui/page/logo.ts'
import { credentialFields, failureText, typedCredentials } from './credentials.ts'

interface Question {
  email: string
  /** Answers false for an account that isn't this person's. */
  signIn: (typed: ReturnType<typeof typedCredentials>) => Promise<boolean>
  /** For somebody else: the page is the first person's. */
  leave: () => void
}

const NOT_YOURS = 'This is the account of somebody else. To go on with it, choose “Sign in with another account”.'

/**
 * Covers the page until its person has signed in again, and gives back what uncovers it. They may have another address by now: the
 * Owner can give them one, which ends their sessions.
 */
export function askAgain({ email, signIn, leave }: Question): () => void {
  const root = document.createElement('div')
  const returnFocus = rememberOpener()
  let busy = false
  let error = ''

  const draw = () =>
    render(
      html`<div class="si si-cover" role="dialog" aria-modal="true" aria-labelledby="again-title">
        <section class="si-card">
          ${logo()}
          <form novalidate @submit=${submit}>
            <h1 id="again-title">Sign in to go on</h1>
            <p class="muted small si-lead">You were signed out. Nothing here is lost.</p>
            ${credentialFields({ id: 'again', form: 'again', button: 'Sign in', busyButton: 'Signing in…', busy, error, email })}
          </form>
          <button type="button" class="btn btn-text" @click=${leave}>Sign in with another account</button>
        </section>
      </div>`,
      root,
    )

  async function submit(event: Event) {
    event.preventDefault()
    if (busy) return
    busy = true
    error = ''
    draw()
    try {
      if (await signIn(typedCredentials(root, 'again'))) return
      error = NOT_YOURS
    } catch (reason) {
      error = failureText(reason)
    }
    busy = false
    draw()
  }

  draw()
  document.body.append(root)
  const box = root.querySelector<HTMLElement>('.si-cover')!
  const removeLayer = pushLayer({ box, onEscape: () => undefined, onBack: () => undefined, alwaysOnTop: true })
  root.querySelector<HTMLElement>('#again-password')!.focus()
  return () => {
    removeLayer()
    root.remove()
    returnFocus()
  }
}
