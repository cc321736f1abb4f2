/*
 * Builds the drawer's content from the shell's options each time the shell draws. Menu entries
 * report their view through onView, while the business card, Message Center and logout go through
 * leaveFor, so the drawer is closed before they run. The clock and theme buttons use neither and
 * leave the drawer open.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { avatar } from '../ui/lists/avatar.ts'
import { icon } from '../ui/page/icons.ts'
import { logo } from '../ui/page/logo.ts'
import { seal } from '../ui/page/seal.ts'
import * as TovrenaTheme from '../ui/page/theme.ts'
import { clockBlock } from './clock-block.ts'
import { viewEntry } from './entry.ts'
import type { ShellIdentity, ShellOptions } from './options.ts'

export interface DrawerActions {
  /**
   * Gets the chosen view's name. Closing the drawer is up to the receiver, as the shell's goTo
   * does.
   */
  onView: (view: string) => void
  /** Closes the drawer and then runs what was chosen. */
  leaveFor: (next: () => void) => void
}

export function drawerContent(
  options: ShellOptions,
  currentView: string,
  { onView, leaveFor }: DrawerActions,
): TemplateResult {
  const { identity, messageCenter } = options
  // Serves both manage and foot; the default covers a missing foot. canAccess is asked at each
  // draw, so changed rights show with the next one.
  const entries = (list: ShellOptions['manage'] = []) =>
    list
      .filter((entry) => options.canAccess(entry.view))
      .map((entry) => viewEntry(entry, currentView, onView, 'drawer'))

  // The shell-bizswitch slot is filled and unhidden from outside by the business switch. Its
  // hidden attribute and empty content are static here, so lit-html leaves both alone on later
  // draws. Binding either one would undo the mounted row.
  return html`<div class="apart shell-drawer-head">${logo()}${themeSwitch()}</div>
    <div class="shell-card">
      ${businessCard(identity, options.onBusiness && (() => leaveFor(options.onBusiness!)))}
      <div id="shell-bizswitch" hidden></div>
    </div>
    <div class="shell-card">
      <div id="shell-employee" class="who">
        ${avatar({ name: identity.userName })}
        ${who('Employee', identity.userName)}
        ${identity.role ? html`<span class="shell-role">${icon('shield', 'sm')}${identity.role}</span>` : nothing}
      </div>
      ${clockBlock(options.clock, 'shell')}
    </div>
    ${
      messageCenter
        ? html`<button
            type="button"
            id="shell-msgcenter"
            class="entry shell-card shell-msgcenter"
            @click=${() => leaveFor(messageCenter.onOpen)}
          >
            ${icon('message')}<span>Message Center</span>
            <span
              id="shell-msg-dot"
              class="shell-dot"
              role="img"
              aria-label="Unread messages"
              ?hidden=${!(messageCenter.count > 0)}
            ></span>
            ${icon('chevr', 'sm')}
          </button>`
        : nothing
    }
    <nav class="shell-list" aria-label="More sections">${entries(options.manage)}</nav>
    <div class="shell-foot">
      ${entries(options.foot)}
      <div class="shell-foot-row">
        <button type="button" id="shell-logout" class="entry shell-item" @click=${() => leaveFor(options.onLogout)}>
          ${icon('out')}<span>Log out</span>
        </button>
        <span class="shell-version">${options.version}</span>
      </div>
    </div>`
}

function themeSwitch(): TemplateResult {
  // Both icons are drawn whatever the theme is; this template does not read it, so a change of
  // theme needs no new draw here.
  return html`<button
    type="button"
    id="shell-theme-switch"
    class="shell-theme"
    aria-label="Switch day or night mode"
    @click=${TovrenaTheme.toggle}
  >
    <span class="shell-theme-night">${icon('moon', 'sm')}</span><span class="shell-theme-day">${icon('sun', 'sm')}</span>
  </button>`
}

/** A button only where it leads somewhere. */
function businessCard(identity: ShellIdentity, onOpen: (() => void) | undefined): TemplateResult {
  const content = html`${seal(identity.businessName, identity.businessLogoUrl)}${who('Business', identity.businessName)}`
  // Both forms carry the same id, so a lookup by shell-business works with or without onOpen.
  return onOpen
    ? html`<button type="button" id="shell-business" class="who" @click=${onOpen}>
        ${content}${icon('chevr', 'sm')}
      </button>`
    : html`<div id="shell-business" class="who">${content}</div>`
}

function who(kind: string, name: string): TemplateResult {
  return html`<span class="who-text"><small>${kind}</small><strong>${name}</strong></span>`
}
