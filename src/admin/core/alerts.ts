import './alerts.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { onChange } from '../../shared/business/store.ts'
import * as TovrenaShell from '../../shared/shell/shell.ts'
import { icon } from '../../shared/ui/icons.ts'

/** What waits for the person: cards in panels above the views on wide screens, behind the bell on phones. */
export interface AlertSource {
  /** Begins the ids of the panel (`<id>-panel`) and its list (`<id>-list`). */
  id: string
  /** The heading of the panel. */
  title: string
  count(): number
  /** The cards, drawn in both places; without any there is no panel. */
  cards(): TemplateResult[]
}

const sources: AlertSource[] = []
let bell: HTMLElement | null = null

/** Areas bring their alerts along when they are installed; the bell lists them in that order. */
export function provideAlerts(source: AlertSource): void {
  sources.push(source)
}

/** The cards of one area, for lists that show them too; undefined while the area is not there. */
export const alertsOf = (id: string) => sources.find((source) => source.id === id)

export const alertCount = () => sources.reduce((sum, source) => sum + source.count(), 0)

/** Draws the panels, the bell's dot and its list. */
function refreshAlerts(): void {
  const panels = document.getElementById('alerts')
  if (panels) render(panelsView(), panels)
  TovrenaShell.refreshBell()
  if (bell) initShellBellRefresh(bell)
}

export function initShellBellRefresh(element: HTMLElement): void {
  bell = element
  const cards = sources.flatMap((source) => source.cards())
  render(cards.length ? cards : html`<p class="al-none">No new booking requests or comments</p>`, element)
}

onChange(refreshAlerts)

/** How many alerts stood there when the person folded them away. One more unfolds them. */
let folded = 0

function panelsView(): TemplateResult | typeof nothing {
  const count = alertCount()
  const open = count > folded
  // Answered ones no longer count, so that the next new one unfolds the panels.
  folded = open ? 0 : count
  if (count === 0) return nothing
  const turn = () => {
    folded = open ? count : 0
    refreshAlerts()
  }
  return html`<button type="button" class="al-fold" aria-expanded=${open} aria-controls="al-panels" @click=${turn}>
      ${icon(open ? 'chevu' : 'chev', 'sm')} ${count === 1 ? '1 thing waits for you' : `${count} things wait for you`}
    </button>
    <div id="al-panels" ?hidden=${!open}>${sources.map(panel)}</div>`
}

function panel(source: AlertSource): TemplateResult | typeof nothing {
  const cards = source.cards()
  if (cards.length === 0) return nothing
  return html`<section id="${source.id}-panel" class="al-panel" aria-labelledby="${source.id}-h">
    <h2 id="${source.id}-h">${source.title}</h2>
    <div id="${source.id}-list" class="al-list">${cards}</div>
  </section>`
}
