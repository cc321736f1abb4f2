/*
 * Draws the settings page in one go from what holds at that moment: identity, connection, theme
 * and whether amounts are hidden. The listeners below ask for a redraw when the connection or the
 * theme changes, and the switches write straight to the modules that own the setting. The card for
 * push notices is drawn by its own module into an empty element of the page.
 */
import './settings-view.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { BUSINESS_ID } from '../../../shared/business/backend.ts'
import { isHidden, mayNotSeePrices, setHidden } from '../../../shared/business/money.ts'
import { isOwnerOrManager, isOwnerRole, myEmployee } from '../../../shared/business/person.ts'
import { screens } from '../../../shared/business/screens.ts'
import { renderCard } from '../../../shared/platform/push.ts'
import { APP_VERSION, PRIVACY_PAGE, SUPPORT_EMAIL, TERMS_PAGE, WEBSITE } from '../../../shared/platform/settings.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import { switchRow } from '../../../shared/ui/fields/switch.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { pageHead } from '../../../shared/ui/page/page-head.ts'
import * as TovrenaTheme from '../../../shared/ui/page/theme.ts'
import { doLogout } from '../log-out.ts'
import { redraw, type View } from '../views.ts'

/** The app's own settings: this device, help, and whose account it is. */
export const settingsView: View = { draw, follows: null }

// The Status badge reads the connection only while drawing, so without these listeners it would go
// on showing the old state until something else caused a redraw. They are added once, when the
// module loads.
for (const change of ['online', 'offline']) window.addEventListener(change, redraw)
// The theme can also be changed from the side menu, and the redraw brings the switch on this page
// into line with it.
document.addEventListener('tovrena:theme', redraw)

/**
 * Repeated calls with the same host update the elements in place, as lit-html does. People who may
 * not see prices get no switch for hiding amounts. The line with name and email leaves out
 * whichever is empty, so no stray dot remains, and a business without a name is shown by its
 * BUSINESS_ID.
 */
function draw(host: HTMLElement): void {
  const { userName, role, businessName } = shellIdentity()
  // False means that the browser is offline; true says only that the device has some network
  // connection.
  const online = navigator.onLine
  render(
    html`${pageHead({ title: 'Settings' })}
    <div class="aps">
      <div class="stack-4">
        ${card(
          {},
          rows([
            row({
              title: 'Status',
              end: html`<span id="aps-status" class="badge ${online ? 'badge-ok' : 'badge-danger'}">${online ? 'Normal' : 'Offline'}</span>`,
            }),
            row({ title: 'Current version', end: html`<span id="aps-version">${APP_VERSION}</span>` }),
          ]),
        )}
        ${card(
          { title: 'Appearance' },
          rows([
            row({ title: 'Language', end: 'English' }),
            switchRow({
              id: 'aps-dark',
              label: 'Dark theme',
              checked: TovrenaTheme.get() === 'dark',
              onChange: (on) => TovrenaTheme.set(on ? 'dark' : 'light'),
            }),
            mayNotSeePrices()
              ? nothing
              : switchRow({
                  id: 'aps-money',
                  label: 'Hide amounts on this device',
                  checked: isHidden(),
                  onChange: setHidden,
                }),
          ]),
        )}
        <div id="push-card"></div>
        ${businessCard()}
      </div>
      <div class="stack-4">
        ${card(
          { title: 'Support' },
          rows([
            row({ title: 'Get the Tovrena app', href: '/download/', newTab: true }),
            row({ title: 'Report a problem', href: `mailto:${SUPPORT_EMAIL}?subject=Tovrena%20support` }),
            row({ title: 'Visit our website', href: WEBSITE, newTab: true }),
          ]),
        )}
        ${card(
          { title: 'About' },
          rows([
            row({ title: 'Terms of Service', href: TERMS_PAGE, newTab: true }),
            row({ title: 'Privacy Policy', href: PRIVACY_PAGE, newTab: true }),
          ]),
        )}
        ${card(
          { title: 'Account' },
          html`${rows([
            row({
              title: 'Signed in as',
              end: html`<span id="aps-who">${[userName, myEmployee()?.email].filter(Boolean).join(' · ')}</span>`,
            }),
            row({ title: 'Role', end: html`<span id="aps-role">${role}</span>` }),
            row({ title: 'Business', end: html`<span id="aps-biz">${businessName || BUSINESS_ID}</span>` }),
          ])}
          <button type="button" id="aps-logout" class="btn btn-block" @click=${doLogout}>${icon('out')}Log out</button>`,
        )}
      </div>
    </div>`,
    host,
  )
  // Has to follow render, because on the first draw #push-card does not exist before it. The
  // template binds nothing inside that element, so lit-html leaves its content alone on later
  // draws.
  renderCard(host.querySelector<HTMLElement>('#push-card')!)
}

/** The Owner finds the shops in Preferences. */
function businessCard(): TemplateResult | typeof nothing {
  // Held in a constant so that the check below also covers the click handler, which then needs no
  // check of its own.
  const { openShops } = screens
  // What remains is the Manager, and only while the shops screen is there.
  if (isOwnerRole() || !isOwnerOrManager() || !openShops) return nothing
  return card({ title: 'Business' }, rows([row({ title: 'Shops', onOpen: () => openShops() })]))
}
