import './sign-in.css'
import { isAuthRetryableFetchError, type User } from '@supabase/supabase-js'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { homeFor } from '../platform/app-route.ts'
import { type Db, storedAddress } from '../platform/client.ts'
import { APP_CONFIG, settingsMissed, whenConfigured } from '../platform/config.ts'
import { latest } from '../platform/latest.ts'
import { logo } from '../ui/page/logo.ts'
import { refusalOf } from './account.ts'
import { credentialFields, failureText, typedCredentials, WRONG } from './credentials.ts'
import { addForgotPassword } from './forgot-password.ts'
import { keepTo } from './keep-session.ts'

export interface AppSignInOptions<Person> {
  host: HTMLElement
  db: Db
  /** Stands under the logo and begins the ids of the fields. */
  app: { name: string; id: string; home: string }
  /** Told whose session this device holds, before the first drawing, which takes longer than asking for their data. */
  expect?: (email: string) => void
  /** Looks the address up among the business's active people. Throws when they cannot be read. */
  findPerson: (email: string) => Promise<Person | undefined>
  enter: (person: Person) => void
}

interface State {
  panel: 'restoring' | 'form' | 'unreachable'
  slow: boolean
  busy: boolean
  error: string
  shaking: boolean
}

/** After this long people are offered the form while the stored session is still being looked at. */
const PATIENCE_MS = 4000
const SHAKE_MS = 450

/**
 * The way into an app of one business: restores the stored session, or asks for e-mail and password. Whatever the
 * person does last counts; answers to earlier tries are dropped.
 */
export class AppSignIn<Person extends { role: string }> {
  private readonly nextTry = latest()
  private state: State = { panel: 'restoring', slow: false, busy: false, error: '', shaking: false }

  constructor(private readonly options: AppSignInOptions<Person>) {}

  async start(): Promise<void> {
    const email = storedAddress()
    if (email) this.options.expect?.(email)
    this.draw()
    addForgotPassword(this.options.host.querySelector('form')!, this.field('email'))
    await this.restore()
  }

  private async restore(): Promise<void> {
    const isCurrent = this.nextTry()
    this.show({ panel: 'restoring', slow: false })
    setTimeout(() => isCurrent() && this.show({ slow: true }), PATIENCE_MS)
    try {
      const { data, error } = await this.options.db.auth.getSession()
      if (isAuthRetryableFetchError(error)) throw error
      const user = data.session?.user
      if (!isCurrent()) return
      if (!user) this.showForm()
      // Somebody who no longer works here finds the form without a word about it.
      else if (!(await this.enter(user, isCurrent)) && isCurrent()) this.showForm()
    } catch (error) {
      if (isCurrent()) this.showUnreachable(error)
    }
  }

  private async submit(event: Event): Promise<void> {
    event.preventDefault()
    if (this.state.busy) return
    const isCurrent = this.nextTry()
    this.show({ busy: true, error: '' })
    const { app, db, host } = this.options
    let user: User
    try {
      const { data, error } = await db.auth.signInWithPassword(typedCredentials(host, app.id))
      if (error) throw error
      user = data.user
    } catch (error) {
      return this.refuse(error, failureText(error))
    }
    try {
      if (!(await this.enter(user, isCurrent))) this.refuse('No active employee profile matches this account.')
    } catch (error) {
      // The password was right: the session stays, and only the rest is tried again.
      if (isCurrent()) this.showUnreachable(error)
    }
  }

  /** Answers false when nobody with this address works for the business; their session is ended then. */
  private async enter(user: User, isCurrent: () => boolean): Promise<boolean> {
    const { app, db, findPerson, enter, host } = this.options
    const [person] = await Promise.all([findPerson(user.email ?? ''), new Promise<void>(whenConfigured)])
    if (!isCurrent()) return true
    // Nobody could tell whether the business may be entered, and its days would lie in the demo's time zone.
    if (settingsMissed()) throw new Error('The settings of the business could not be read.')
    const refusal = refusalOf(APP_CONFIG.settings?.status)
    if (refusal || !person) {
      await db.auth.signOut({ scope: 'local' })
      if (refusal && isCurrent()) this.triggerShake(refusal)
      return Boolean(refusal)
    }
    if (homeFor(person.role) !== app.home) {
      location.replace(homeFor(person.role, new URLSearchParams(location.search).get('b')))
      return true
    }
    this.nextTry()
    this.show({ busy: false })
    host.hidden = true
    keepTo(db, user)
    enter(person)
    return true
  }

  private refuse(reason: unknown, message = WRONG): void {
    console.error('[Auth] Sign-in failed:', reason)
    this.triggerShake(message)
  }

  private triggerShake(message: string): void {
    this.showForm(message)
    this.show({ shaking: true })
    setTimeout(() => this.show({ shaking: false }), SHAKE_MS)
  }

  private showForm(error = ''): void {
    this.nextTry()
    this.show({ panel: 'form', busy: false, error })
    if (!this.field('email').value) this.field('email').focus()
  }

  private showUnreachable(error: unknown): void {
    console.error('[Auth] The business could not be reached:', error)
    this.nextTry()
    this.show({ panel: 'unreachable', busy: false })
  }

  private field(name: 'email' | 'password'): HTMLInputElement {
    return this.options.host.querySelector<HTMLInputElement>(`#${this.options.app.id}-${name}`)!
  }

  private show(change: Partial<State>): void {
    this.state = { ...this.state, ...change }
    this.draw()
  }

  private draw(): void {
    const { panel, slow, shaking } = this.state
    render(
      html`<section id="login-card" class="si-card ${shaking ? 'si-shake' : ''}">
        ${logo()}
        <p class="si-app">${this.options.app.name}</p>
        <div class="si-panels">
          ${panel === 'restoring' ? this.restoringView(slow) : nothing}
          ${panel === 'unreachable' ? this.unreachableView() : nothing}
          ${this.formView()}
        </div>
      </section>`,
      this.options.host,
    )
  }

  /**
   * Always in the page, so that what was typed and the password manager's hold on the fields survive. It keeps its room
   * too: the card has its size from the first moment on.
   */
  private formView(): TemplateResult {
    const { id } = this.options.app
    const { panel, busy, error } = this.state
    return html`<div class="si-form" ?inert=${panel !== 'form'}>
      <form id="login-form" novalidate @submit=${(event: Event) => this.submit(event)}>
        ${credentialFields({ id, form: 'login', button: 'Sign In', busyButton: 'Signing in...', busy, error })}
      </form>
    </div>`
  }

  private restoringView(slow: boolean): TemplateResult {
    return html`<div class="si-state">
      <p class="loading" role="status">Signing you in…</p>
      ${slow ? this.otherAccount() : nothing}
    </div>`
  }

  private unreachableView(): TemplateResult {
    // The configuration is read once in a page's life.
    const retry = () => (settingsMissed() ? location.reload() : this.restore())
    return html`<div class="si-state">
      <p role="alert">Your business could not be reached. Check your connection and try again.</p>
      <button type="button" class="btn btn-primary btn-block" @click=${retry}>Try again</button>
      ${this.otherAccount()}
    </div>`
  }

  private otherAccount(): TemplateResult {
    return html`<button type="button" class="btn btn-text" @click=${() => this.showForm()}>
      Sign in with another account
    </button>`
  }
}
