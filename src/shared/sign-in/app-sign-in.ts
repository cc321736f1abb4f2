import './sign-in.css'
import { isAuthRetryableFetchError, type User } from '@supabase/supabase-js'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { BUSINESS_ID } from '../business/backend.ts'
import type { EmployeeRecord } from '../business/records/employee.ts'
import { holdsWork, leftWorkText, listKey, type Place, placesWithWorkOf, workIsKnown } from '../business/work-places.ts'
import { homeFor } from '../platform/app-route.ts'
import { askAgain } from '../platform/ask-again.ts'
import { type Db, storedAddress } from '../platform/client.ts'
import { APP_CONFIG, ownSettings, settingsMissed, whenConfigured } from '../platform/config.ts'
import { sessionStore } from '../platform/device-store.ts'
import { latest } from '../platform/latest.ts'
import type { Business } from '../shell/business-switch.ts'
import { logo } from '../ui/page/logo.ts'
import { NO_PROFILE, refusalOf } from './account.ts'
import { findBusinesses } from './businesses.ts'
import { BusinessChoice } from './choose-business.ts'
import { credentialFields, failureText, typedCredentials } from './credentials.ts'
import { addForgotPassword } from './forgot-password.ts'
import { keepTo } from './keep-session.ts'
import { withItemOf } from './linked-item.ts'

export interface AppSignInOptions {
  host: HTMLElement
  db: Db
  /** Stands under the logo and begins the ids of the fields. */
  app: { name: string; id: string; home: string }
  /** Told whose session this device holds, before the first drawing, which takes longer than asking for their data. */
  expect?: (email: string) => void
  /** Looks the address up among the business's active people. Throws when they cannot be read. */
  findPerson: (email: string) => Promise<EmployeeRecord | undefined>
  /** The app where work is kept on the device sends it, before its person goes on to the other app. */
  finish?: (person: EmployeeRecord) => Promise<void>
  enter: (person: EmployeeRecord) => void
}

interface State {
  panel: 'restoring' | 'form' | 'unreachable' | 'elsewhere'
  /** What the person waits for. */
  doing: string
  slow: boolean
  busy: boolean
  error: string
  shaking: boolean
}

/** After this long people are offered the form while the stored session is still being looked at. */
const PATIENCE_MS = 4000
const SHAKE_MS = 450
const SIGNING_IN = 'Signing you in…'

const TEAM = homeFor(null)
/** Stands until the tab closes once somebody chose to go on without what could not be sent from this place. */
const leftKey = (place: Place) => listKey('wentOn', place)

/**
 * The way into an app of one business: restores the stored session, or asks for e-mail and password. Whatever the
 * person does last counts; answers to earlier tries are dropped.
 */
export class AppSignIn {
  private readonly nextTry = latest()
  private wasTyped = false
  private state: State = {
    panel: 'restoring',
    doing: SIGNING_IN,
    slow: false,
    busy: false,
    error: '',
    shaking: false,
  }
  private choice: BusinessChoice | null = null

  constructor(private readonly options: AppSignInOptions) {}

  async start(): Promise<void> {
    void workIsKnown()
    const email = storedAddress()
    if (email) this.options.expect?.(email)
    this.draw()
    addForgotPassword(this.options.host.querySelector('form')!, this.field('email'))
    await this.restore()
  }

  private async restore(): Promise<void> {
    const isCurrent = this.nextTry()
    this.show({ panel: 'restoring', doing: SIGNING_IN, slow: false })
    setTimeout(() => isCurrent() && this.show({ slow: true }), PATIENCE_MS)
    try {
      const { data, error } = await this.options.db.auth.getSession()
      if (isAuthRetryableFetchError(error)) throw error
      const user = data.session?.user
      if (!isCurrent()) return
      if (user) await this.enter(user, isCurrent)
      else this.showForm()
    } catch (error) {
      if (isCurrent()) this.showUnreachable(error)
    }
  }

  private async submit(event: Event): Promise<void> {
    event.preventDefault()
    if (this.state.busy) return
    const isCurrent = this.nextTry()
    this.wasTyped = true
    this.show({ busy: true, error: '' })
    const { app, db, host } = this.options
    let user: User
    try {
      const { data, error } = await db.auth.signInWithPassword(typedCredentials(host, app.id))
      if (error) throw error
      user = data.user
    } catch (error) {
      console.error('[Auth] Sign-in failed:', error)
      return this.triggerShake(failureText(error))
    }
    try {
      await this.enter(user, isCurrent)
    } catch (error) {
      // The password was right: the session stays, and only the rest is tried again.
      if (isCurrent()) this.showUnreachable(error)
    }
  }

  private async enter(user: User, isCurrent: () => boolean): Promise<void> {
    const { app, findPerson } = this.options
    const [person] = await Promise.all([findPerson(user.email ?? ''), new Promise<void>(whenConfigured), workIsKnown()])
    if (!isCurrent()) return
    const refusal = businessRefusal()
    if (refusal || !person) return this.offerOthers(refusal, user, isCurrent)
    if (homeFor(person.role) !== app.home) return this.leadOn(person)
    if (app.home !== TEAM && isWorkLeft(person)) return goTo(null)
    this.letIn(user, person)
  }

  /** This business is closed to them, which says nothing about their others: there they stay signed in. */
  private async offerOthers(refusal: string, user: User, isCurrent: () => boolean): Promise<void> {
    const { db } = this.options
    const email = user.email ?? ''
    const all = await findBusinesses(db, email)
    if (!isCurrent()) return
    const left = leftWorkText(placesWithWorkOf(email).filter(({ business }) => business === BUSINESS_ID))
    const others = all.filter(({ business_id }) => business_id !== BUSINESS_ID)
    if (!others.length) {
      await db.auth.signOut({ scope: 'local' })
      if (isCurrent()) this.triggerShake((refusal || NO_PROFILE) + left)
      return
    }
    this.nextTry()
    const why = refusal || `You don't work for ${ownSettings()?.name || 'this business'}.`
    const open = ({ role, business_id }: Business) => location.replace(homeFor(role, business_id))
    this.choice = new BusinessChoice(why + left, others, open)
    this.show({ panel: 'elsewhere', busy: false })
    this.choice.focus()
  }

  /** Their role's work is done in the other app. */
  private async leadOn(person: EmployeeRecord): Promise<void> {
    // Nobody may sign in as somebody else meanwhile.
    this.nextTry()
    const place = placeOf(person)
    if (this.options.finish && holdsWork(place)) {
      this.show({ panel: 'restoring', doing: 'Sending your work to the office…', slow: false })
      await this.options.finish(person)
      if (holdsWork(place)) sessionStore.set(leftKey(place), '1')
    }
    goTo(person.role)
  }

  private letIn(user: User, person: EmployeeRecord): void {
    const { db, host, enter } = this.options
    this.nextTry()
    this.show({ busy: false })
    host.hidden = true
    keepTo(db, user)
    enter(person)
    // The focus went with the form. After a reload people begin at the top.
    if (this.wasTyped) document.querySelector<HTMLElement>('main:not([hidden])')?.focus({ preventScroll: true })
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
    const isCurrent = this.nextTry()
    this.show({ panel: 'unreachable', busy: false })
    askAgain(error, () => isCurrent() && this.retry())
  }

  /** The configuration is read once in a page's life. */
  private readonly retry = () => (settingsMissed() ? location.reload() : this.restore())

  private field(name: 'email' | 'password'): HTMLInputElement {
    return this.options.host.querySelector<HTMLInputElement>(`#${this.options.app.id}-${name}`)!
  }

  private show(change: Partial<State>): void {
    this.state = { ...this.state, ...change }
    this.draw()
  }

  private draw(): void {
    const { panel, shaking } = this.state
    render(
      html`<section id="login-card" class="si-card ${shaking ? 'si-shake' : ''}">
        ${logo()}
        <p class="si-app">${this.options.app.name}</p>
        <div class="si-panels">
          ${panel === 'restoring' ? this.restoringView() : nothing}
          ${panel === 'unreachable' ? this.unreachableView() : nothing}
          ${this.formView()}
        </div>
        ${panel === 'elsewhere' ? this.choice?.draw(this.otherAccount()) : nothing}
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
    return html`<div class="si-form" ?inert=${panel !== 'form'} ?hidden=${panel === 'elsewhere'}>
      <form id="login-form" novalidate @submit=${(event: Event) => this.submit(event)}>
        ${credentialFields({ id, form: 'login', button: 'Sign In', busyButton: 'Signing in...', busy, error })}
      </form>
    </div>`
  }

  private restoringView(): TemplateResult {
    const { doing, slow } = this.state
    return html`<div class="si-state">
      <p class="loading" role="status">${doing}</p>
      ${slow ? this.otherAccount() : nothing}
    </div>`
  }

  private unreachableView(): TemplateResult {
    return html`<div class="si-state">
      <p role="alert">Your business could not be reached. Check your connection and try again.</p>
      <button type="button" class="btn btn-primary btn-block" @click=${this.retry}>Try again</button>
      ${this.otherAccount()}
    </div>`
  }

  private otherAccount(): TemplateResult {
    return html`<button type="button" class="btn btn-text" @click=${() => this.showForm()}>
      Sign in with another account
    </button>`
  }
}

/** Why nobody may enter the business now; empty when people may. */
function businessRefusal(): string {
  // Its days would lie in the demo's time zone, too.
  if (settingsMissed()) throw new Error('The settings of the business could not be read.')
  return refusalOf(APP_CONFIG.settings?.status)
}

const placeOf = ({ id }: EmployeeRecord) => ({ business: BUSINESS_ID, employee: id })

/** Only the Team app sends what this device holds, also for people who have another role by now. */
function isWorkLeft(person: EmployeeRecord): boolean {
  const place = placeOf(person)
  return holdsWork(place) && !sessionStore.get(leftKey(place))
}

/** The app of a role, with the business and the rest of the address as they are. */
function goTo(role: string | null): void {
  location.replace(withItemOf(location, homeFor(role, new URLSearchParams(location.search).get('b'))))
}
