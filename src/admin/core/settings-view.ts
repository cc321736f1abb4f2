/*
 * Draws the page with the app's settings and draws it again when the connection or the theme
 * changes. `draw` reads the current state afresh each time and keeps none of its own, so calling
 * it again is enough to bring the page up to date. The small functions below it build the cards
 * and rows, and the push card is filled in by its own module afterwards.
 */
import './settings-view.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { BUSINESS_ID } from '../../shared/business/backend.ts'
import { isHidden, setHidden } from '../../shared/business/money.ts'
import { isManagerRole, myEmployee } from '../../shared/business/person.ts'
import { screens } from '../../shared/business/screens.ts'
import { renderCard } from '../../shared/platform/push.ts'
import { APP_VERSION, PRIVACY_PAGE, SUPPORT_EMAIL, TERMS_PAGE, WEBSITE } from '../../shared/platform/settings.ts'
import { icon } from '../../shared/ui/icons.ts'
import { switchButton } from '../../shared/ui/switch.ts'
import * as TovrenaTheme from '../../shared/ui/theme.ts'
import { shellIdentity } from './identity.ts'
import { doLogout } from './log-out.ts'
import { redraw, type View } from './views.ts'

/** The app's own settings: this device, help, and whose account it is. */
export const settingsView: View = { draw }

// Registered once, when the module loads, and never removed. lit-html doesn't watch
// `navigator.onLine`, so the status badge would keep its old word without these.
for (const change of ['online', 'offline']) window.addEventListener(change, redraw)
document.addEventListener('tovrena:theme', redraw)

/**
 * The business card needs both a manager's role and a screen to open; otherwise `nothing` takes
 * its place.
 */
function draw(host: HTMLElement): void {
  const { userName, role, businessName } = shellIdentity()
  const online = navigator.onLine
  render(
    html`<h1>Settings</h1>
    <div class="aps">
      ${card(
        null,
        html`${row('Status', html`<span id="aps-status" class="badge ${online ? 'badge-ok' : 'badge-danger'}">${online ? 'Normal' : 'Offline'}</span>`)}
          ${row('Current version', html`<span id="aps-version">${APP_VERSION}</span>`)}`,
      )}
      ${card(
        'Appearance',
        html`${row('Language', 'English')}
          ${setting('aps-dark', 'Dark theme', TovrenaTheme.get() === 'dark', (on) => TovrenaTheme.set(on ? 'dark' : 'light'))}
          ${setting('aps-money', 'Hide amounts on this device', isHidden(), setHidden)}`,
      )}
      <div id="push-card"></div>
      ${
        isManagerRole() && screens.openShops
          ? card(
              'Business',
              html`<button type="button" class="aps-row" @click=${() => screens.openShops?.()}>
              Shops and travel fee${icon('chevr', 'sm')}
            </button>`,
            )
          : nothing
      }
      ${card(
        'Support',
        html`${link('/download/', 'Get the Tovrena app')}
          ${link(`mailto:${SUPPORT_EMAIL}?subject=Tovrena%20support`, 'Report a problem')}
          ${link(WEBSITE, 'Visit our website')}`,
      )}
      ${card('About', html`${link(TERMS_PAGE, 'Terms of Service')}${link(PRIVACY_PAGE, 'Privacy Policy')}`)}
      ${card(
        'Account',
        html`${row('Signed in as', html`<span id="aps-who">${[userName, myEmployee()?.email].filter(Boolean).join(' · ')}</span>`)}
          ${row('Role', html`<span id="aps-role">${role}</span>`)}
          ${row('Business', html`<span id="aps-biz">${businessName || BUSINESS_ID}</span>`)}
          <button type="button" id="aps-logout" class="btn btn-block" @click=${doLogout}>${icon('out')}Log out</button>`,
      )}
    </div>`,
    host,
  )
  // Has to follow `render`, which creates the element on the first draw. The template leaves that
  // element empty, so lit-html doesn't touch what is put into it when the page is drawn again.
  renderCard(host.querySelector<HTMLElement>('#push-card')!)
}

/**
 * A null title leaves out the heading, because lit-html renders null as nothing.
 */
function card(title: string | null, rows: TemplateResult): TemplateResult {
  return html`<section class="card">${title && html`<h2 class="card-title">${title}</h2>`}${rows}</section>`
}

/**
 * `value` may be plain text or a template; lit-html escapes the text.
 */
function row(label: string, value: unknown): TemplateResult {
  return html`<div class="aps-row"><span>${label}</span><span class="aps-value">${value}</span></div>`
}

/**
 * The label's id is made from the switch's own: 'aps-dark' is named by 'aps-dark-l'. Ids must
 * therefore be unique on the page, or a switch is announced with another one's label.
 */
function setting(id: string, label: string, checked: boolean, onChange: (on: boolean) => void): TemplateResult {
  return html`<div class="aps-row">
    <span id="${id}-l">${label}</span>${switchButton({ id, labelledBy: `${id}-l`, checked, onChange })}
  </div>`
}

/**
 * Opens in a new tab, so the console stays as it is; `noopener` keeps the opened page from
 * reaching back to it.
 */
function link(href: string, label: string): TemplateResult {
  return html`<a class="aps-row" href=${href} target="_blank" rel="noopener">${label}${icon('chevr', 'sm')}</a>`
}
