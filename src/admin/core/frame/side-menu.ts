/*
 * Builds the side menu as one template from the current identity, permissions, theme and the
 * status passed in. It keeps no state of its own: the frame calls it again on every draw and
 * lit-html updates what differs. Clicks go to the navigation, the theme or the message screen.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { screens } from '../../../shared/business/screens.ts'
import { firstLetters } from '../../../shared/rules/values/text.ts'
import { clockBlock } from '../../../shared/shell/clock-block.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import type { ShellClock } from '../../../shared/shell/options.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { seal } from '../../../shared/ui/page/seal.ts'
import * as TovrenaTheme from '../../../shared/ui/page/theme.ts'
import { businessInfoOpener, canGoTo, FOOT, goToView, isCurrent, MANAGE } from './navigation.ts'

/** The desktop's side menu: the business, the person, and the sections that run the business. */
export function sideMenu(own: { clock: ShellClock; unreadMessages: number }): TemplateResult {
  // The element side-bizswitch is empty and has no bindings, because the business switch is
  // mounted into it from outside. Giving it content or a binding here would make two owners write
  // to the same element. Its id must stay as it is for the mount to find it.
  return html`<div class="stack-2">
      <div class="fr-card">${business()}<div id="side-bizswitch" hidden></div></div>
      <div class="fr-card">${person()}${clockBlock(own.clock, 'side')}</div>
      ${screens.openMessageCenter ? messageCenter(own.unreadMessages) : nothing}
    </div>
    <nav class="fr-manage" aria-label="Manage" ${stepped()}>${entries(MANAGE)}</nav>
    <div class="fr-foot">
      ${entries(FOOT)}
      ${segmented({
        label: 'Appearance',
        value: TovrenaTheme.get(),
        onPick: TovrenaTheme.set,
        segments: [
          { value: 'light', label: 'Day', icon: 'sun' },
          { value: 'dark', label: 'Night', icon: 'moon' },
        ],
      })}
    </div>`
}

function entries(list: typeof MANAGE): TemplateResult[] {
  // Permission is asked at each draw, so an entry comes or goes with the next redraw after a
  // change. For entries that are not current, nothing removes the aria-current attribute
  // altogether.
  return list
    .filter(({ view }) => canGoTo(view))
    .map(
      ({ view, label, icon: name }) =>
        html`<button
          type="button"
          class="entry fr-entry"
          data-view=${view}
          aria-current=${isCurrent(view) ? 'page' : nothing}
          @click=${() => goToView(view)}
        >
          ${icon(name)}${label}
        </button>`,
    )
}

function business(): TemplateResult {
  const { businessName, businessLogoUrl } = shellIdentity()
  // Undefined for people who may not open the business settings. They get the same content under
  // the same id, but as a plain block that neither takes the focus nor promises a click.
  const open = businessInfoOpener()
  const content = html`<span id="side-seal">${seal(businessName, businessLogoUrl)}</span>
    <span class="who-text"><small>Business</small><strong id="side-biz-name">${businessName}</strong></span>`
  return open
    ? html`<button type="button" id="side-business" class="who" @click=${open}>${content}${icon('chevr', 'sm')}</button>`
    : html`<div id="side-business" class="who">${content}</div>`
}

function person(): TemplateResult {
  const { userName, role } = shellIdentity()
  // A name that yields no letters gets a dot, so the circle is not left blank. The initials are
  // hidden from screen readers because the full name stands beside them.
  return html`<div id="side-employee" class="who">
    <span id="side-emp-initials" class="avatar" aria-hidden="true">${firstLetters(userName) || '·'}</span>
    <span class="who-text"><small>${role}</small><strong id="side-emp-name">${userName}</strong></span>
  </div>`
}

function messageCenter(unread: number): TemplateResult {
  // The dot tells that something is unread, not how much: 1 and 20 look the same, and 0 hides it.
  return html`<button type="button" id="side-msgcenter" class="entry fr-card fr-entry" @click=${() => screens.openMessageCenter?.()}>
    ${icon('message')}Message Center
    <span class="fr-dot" role="img" aria-label="Unread messages" ?hidden=${unread === 0}></span>
  </button>`
}
