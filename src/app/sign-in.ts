/*
 * Shows one sign-in card and moves it between three panels: checking, form and chooser. `start`
 * draws first and then looks for a stored session; one with an email goes straight to `goHome`,
 * otherwise the form shows and `submit` gets there with a password. `goHome` looks up the
 * businesses of that email, then leaves the page for one of them, offers a choice, or signs out
 * again when there are none. Changes of panel, busy and error pass through `show`, which redraws.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { leftWorkText, placesWithWorkOf, workIsKnown } from '../shared/business/work-places.ts'
import { homeFor } from '../shared/platform/app-route.ts'
import type { Db } from '../shared/platform/client.ts'
import { deviceStore } from '../shared/platform/device-store.ts'
import { logOut } from '../shared/platform/page-person.ts'
import { type Business, LAST_KEY } from '../shared/shell/business-switch.ts'
import { NO_PROFILE } from '../shared/sign-in/account.ts'
import { businessToOpen, findBusinesses } from '../shared/sign-in/businesses.ts'
import { BusinessChoice } from '../shared/sign-in/choose-business.ts'
import { credentialFields, failureText, typedCredentials } from '../shared/sign-in/credentials.ts'
import { addForgotPassword } from '../shared/sign-in/forgot-password.ts'
import { withItemOf } from '../shared/sign-in/linked-item.ts'
import { logo } from '../shared/ui/page/logo.ts'

const SEVERAL = 'You work for more than one business. You can switch any time from the menu.'
const WRONG_PASSWORD = 'Invalid email or password.'

type Panel = 'checking' | 'form' | 'chooser'

/** One sign-in for every role: finds the person's businesses and opens the right app of the right one. */
export class SignIn {
  private panel: Panel = 'checking'
  /**
   * Blocks a second submit while one is under way. It stays set when a business opens, because the
   * page is being left; `showForm` clears it.
   */
  private busy = false
  private error = ''
  private choice: BusinessChoice | null = null

  constructor(
    private readonly host: HTMLElement,
    private readonly db: Db,
  ) {}

  async start(): Promise<void> {
    this.draw()
    // Needs the form and the field that the first `draw` has just put in the page.
    addForgotPassword(this.host.querySelector('form')!, this.email)
    try {
      const { data } = await this.db.auth.getSession()
      const email = data.session?.user.email
      if (email) await this.goHome(email)
      else this.showForm()
    } catch {
      // Nobody asked to sign in yet, so a failed restore needs no message.
      this.showForm()
    }
  }

  private get email(): HTMLInputElement {
    return this.host.querySelector<HTMLInputElement>('#app-email')!
  }

  private get password(): HTMLInputElement {
    return this.host.querySelector<HTMLInputElement>('#app-password')!
  }

  private async submit(event: Event): Promise<void> {
    event.preventDefault()
    if (this.busy) return
    const { email, password } = typedCredentials(this.host, 'app')
    if (!email || !password) return this.show({ error: 'Enter your email and password.' })

    this.show({ busy: true, error: '' })
    try {
      const { error } = await this.db.auth.signInWithPassword({ email, password })
      // The client hands a refused sign-in back as a value. Throwing it lets one catch serve this
      // and the failures of `goHome`.
      if (error) throw error
      await this.goHome(email)
    } catch (error) {
      this.showForm(failureText(error, WRONG_PASSWORD))
    }
  }

  private async goHome(email: string): Promise<void> {
    const list = await findBusinesses(this.db, email)
    if (list.length === 0) {
      // Both must end before the form shows, as its message also names the work left behind.
      await Promise.all([this.signOut(), workIsKnown()])
      return this.showForm(NO_PROFILE + leftWorkText(placesWithWorkOf(email)))
    }
    const named = new URLSearchParams(location.search).get('b')
    // The business named by `b` in the address stands before the one last stored on this device.
    // If neither settles it, the person chooses.
    const business = businessToOpen(list, [named?.toLowerCase(), deviceStore.get(LAST_KEY)])
    if (business) open(business)
    else this.showChooser(list)
  }

  private async useAnotherAccount(): Promise<void> {
    await this.signOut()
    // What was typed lives in the inputs, not in this class, so a redraw would not empty them. The
    // form is still in the page behind the chooser, so the getters find it.
    this.email.value = ''
    this.password.value = ''
    this.showForm()
  }

  private async signOut(): Promise<void> {
    logOut()
    // `local` ends this session and leaves those on other devices alone. A failure is swallowed,
    // so the form still appears.
    await this.db.auth.signOut({ scope: 'local' }).catch(() => undefined)
  }

  private showForm(error = ''): void {
    this.show({ panel: 'form', busy: false, error })
    // Comes after the redraw, because an inert form cannot take the focus.
    if (!this.email.value) this.email.focus()
  }

  private showChooser(list: Business[]): void {
    // Must be set before `show`, since `draw` reads it; its `focus` has to wait until it is drawn.
    this.choice = new BusinessChoice(SEVERAL, list, open)
    this.show({ panel: 'chooser' })
    this.choice.focus()
  }

  private show(change: { panel?: Panel; busy?: boolean; error?: string }): void {
    // With `??` an empty error replaces the old message, while an error that is left out keeps it.
    this.panel = change.panel ?? this.panel
    this.busy = change.busy ?? this.busy
    this.error = change.error ?? this.error
    this.draw()
  }

  private draw(): void {
    render(
      html`<section class="si-card">
        ${logo()}
        <div class="si-panels">
          ${this.panel === 'checking' ? html`<p class="si-state loading" role="status">Signing you in…</p>` : nothing}
          ${this.formView()}
        </div>
        ${this.panel === 'chooser' ? this.choice?.draw(this.otherAccount()) : nothing}
      </section>`,
      this.host,
    )
  }

  /**
   * Always in the page, so that what was typed and the password manager's hold on the fields survive. While the session
   * is looked up it keeps its room, and the card its size.
   */
  private formView(): TemplateResult {
    return html`<div class="si-form" ?inert=${this.panel !== 'form'} ?hidden=${this.panel === 'chooser'}>
      <form id="app-login-form" novalidate @submit=${(event: Event) => this.submit(event)}>
        <h1>Sign in</h1>
        <p class="muted small si-lead">One sign-in for owners, managers and technicians.</p>
        ${credentialFields({
          id: 'app',
          form: 'app-login',
          button: 'Sign in',
          busyButton: 'Signing in…',
          busy: this.busy,
          error: this.error,
        })}
      </form>
    </div>`
  }

  private otherAccount(): TemplateResult {
    return html`<button type="button" class="btn btn-text" @click=${() => this.useAnotherAccount()}>
      Sign in with another account
    </button>`
  }
}

function open(business: Business): void {
  // `replace` keeps the sign-in page out of the history, so Back does not lead here again.
  location.replace(withItemOf(location, homeFor(business.role, business.business_id)))
}
