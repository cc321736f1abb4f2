import { html, type TemplateResult } from 'lit-html'
import { latest } from '../../shared/platform/latest.ts'
import { onBack } from '../../shared/platform/native.ts'
import { row } from '../../shared/ui/row.ts'
import { hasPane, loadPane, type PaneKey } from '../core/panes.ts'
import { activeView, redraw, switchView, type View } from '../core/views.ts'
import { isCatalogCard, openCards, type PrefsCard } from './cards.ts'
import { PaneForm } from './pane.ts'

/** Which part of Preferences is open. The browser's and the phone's Back lead from it to the list of all. */

interface OpenPane {
  card: PrefsCard
  view: View
}

let open: OpenPane | null = null
const views = new Map<PaneKey, View>()
const ask = latest()
let hearsBack = false

export const openedPane = () => open

/** Links between panes replace each other: one step back leads to the hub from any of them. */
export async function openPane(key: string, by: 'card' | 'link' = 'card'): Promise<void> {
  const card = openCards().find((card) => card.key === key)
  if (!card) return
  if (isCatalogCard(card.key)) return switchView('products')
  const isCurrent = ask()
  const view = await viewOf(card.key, card.title)
  if (!view || !isCurrent() || activeView() !== 'preferences') return
  open = { card, view }
  remember(card.key, by)
  hearBack()
  view.opened?.('preferences')
  redraw()
  window.scrollTo(0, 0)
  focus(document.querySelector<HTMLElement>('#prefs-section-head h1'))
}

async function viewOf(key: PaneKey, title: string): Promise<View | undefined> {
  const known = views.get(key)
  if (known) return known
  const pane = await loadPane(key)
  const view = pane && ('read' in pane ? new PaneForm(key, title, pane) : pane)
  if (view) views.set(key, view)
  return view
}

/** Back to the hub, with the focus on the card of what was open. */
export function closePane(): void {
  ask()
  if (!open) return
  const { key } = open.card
  open = null
  redraw()
  const card = document.querySelector<HTMLElement>(`#prefs-grid [data-key="${key}"]`)
  card?.scrollIntoView({ block: 'nearest' })
  focus(card)
}

export function leavePane(): void {
  closePane()
  if (history.state?.tovrenaPrefs) history.back()
}

/** Edits that outlast their pane end when Preferences is entered anew. */
export function forgetEdits(): void {
  for (const view of views.values()) if (view instanceof PaneForm) view.forget()
}

function remember(key: PaneKey, by: 'card' | 'link'): void {
  const place = { view: 'preferences', tovrenaPrefs: key }
  if (by === 'link') history.replaceState({ ...history.state, ...place }, '')
  else history.pushState(place, '')
}

function hearBack(): void {
  if (hearsBack) return
  hearsBack = true
  onBack(() => {
    if (!open || activeView() !== 'preferences') return false
    leavePane()
    return true
  })
}

function focus(element: HTMLElement | null): void {
  if (!element) return
  if (element.tabIndex < 0) element.tabIndex = -1
  element.focus({ preventScroll: true })
}

/** Leads to another pane, when that one is there. */
export function paneLink(key: PaneKey, title: string): TemplateResult {
  return hasPane(key) ? row({ title, onOpen: () => void openPane(key, 'link') }) : html``
}
