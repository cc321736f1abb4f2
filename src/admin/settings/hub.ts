/*
 * Draws Preferences in one of two states: the grid of cards, or one opened pane under its own
 * heading. Which pane is open is kept in open-pane.ts, and draw asks for it at each call. For a
 * pane it renders a frame with an empty element, which the pane's own view then fills. Cards, tabs
 * and Back change that state over there, and the redraw comes through draw again.
 */
import './hub.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { badge } from '../../shared/ui/lists/badge.ts'
import { stepped } from '../../shared/ui/lists/stepped.ts'
import { tabs } from '../../shared/ui/lists/tabs.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { readSettingsRow } from '../core/settings-row.ts'
import { switchView, type View } from '../core/views.ts'
import { openCards, type PrefsCard, SOON_CARDS } from './cards.ts'
import { backToHub, closePane, isUnsaved, leavePane, openedPane, openPane, openTab } from './open-pane.ts'

/** Where the Owner sets the business up: a card for each part, which opens in place of them all. */
export const preferencesView: View = {
  follows: null,
  opened() {
    // Entering starts at the grid, whatever was open before. The read isn't awaited, so the grid
    // needn't wait for it.
    backToHub()
    void readSettingsRow()
  },
  left: () => void closePane(),
  draw,
}

/** For everybody who comes from outside. */
export async function openPreferences(section?: string): Promise<void> {
  // The switch has to finish first: openPane gives up when preferences isn't the active view.
  await switchView('preferences')
  if (section) await openPane(section)
}

function draw(host: HTMLElement): void {
  const open = openedPane()
  if (!open) {
    render(hub(), host)
    return
  }
  const { card, key, view } = open
  const back = { label: 'Back to Preferences', onPress: leavePane }
  const id = `settab-${key}`
  const tab = card.tabs?.find(({ value }) => value === key)
  // keyed makes a new element when the key changes, so one pane's fields are never patched into
  // those of another.
  render(
    html`<div id="prefs-section-head">${pageHead({ title: card.title, back })}</div>
      ${
        card.tabs
          ? tabs({ label: `${card.title} settings`, tabs: card.tabs, value: key, panel: id, onPick: openTab })
          : nothing
      }
      ${keyed(
        key,
        html`<div
          id=${id}
          class="prefs-pane"
          role=${tab ? 'tabpanel' : nothing}
          aria-label=${tab?.label ?? nothing}
        ></div>`,
      )}`,
    host,
  )
  // The element exists only after the render above. The template has no content for it, so later
  // renders leave alone what the view has put inside.
  view.draw(host.querySelector<HTMLElement>(`#${id}`)!)
}

const hub = () => html`<div id="prefs-hub">
  ${pageHead({ title: 'Preferences' })}
  <div id="prefs-grid" ${stepped('Preferences')}>
    ${openCards().map(
      (card) =>
        html`<button type="button" class="card prefs-card" data-key=${card.key} @click=${() => openPane(card.key)}>
          ${content(card, isUnsaved(card) ? badge('Unsaved changes', 'warn') : undefined)}${icon('chevr', 'sm')}
        </button>`,
    )}
    ${SOON_CARDS.map((card) => html`<div class="card prefs-card" aria-disabled="true">${content(card, badge('Soon'))}</div>`)}
  </div>
</div>`

function content({ icon: name, title, desc }: Omit<PrefsCard, 'key'>, tag?: TemplateResult): TemplateResult {
  return html`${icon(name)}
    <span class="prefs-card-text"><strong>${title} ${tag}</strong> <span class="muted small">${desc}</span></span>`
}
