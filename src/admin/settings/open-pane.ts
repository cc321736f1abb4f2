import { html, type TemplateResult } from 'lit-html'
import { sessionStore } from '../../shared/platform/device-store.ts'
import { latest } from '../../shared/platform/latest.ts'
import { onBack } from '../../shared/platform/native.ts'
import { goOnAt } from '../../shared/ui/layers/focus.ts'
import { holdTyped } from '../../shared/ui/layers/typed.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { readSettingsRow } from '../core/settings-row.ts'
import { hasPane, loadPane, type PaneKey, type PaneView } from '../core/slots/panes.ts'
import { activeView, redraw, switchView } from '../core/views.ts'
import { isCatalogCard, openCards, type PrefsCard } from './cards.ts'
import { PaneForm } from './pane.ts'

/** Which part of Preferences is open. The browser's and the phone's Back lead from it to the list of all. */

interface OpenPane {
  card: PrefsCard
  /** The card's own, or that of the tab that is shown. */
  key: PaneKey
  view: PaneView
}

let open: OpenPane | null = null
const views = new Map<string, PaneView>()

holdTyped('changes in Preferences', () => [...views.values()].some((view) => view.isUnsaved?.()))

const ask = latest()
let hearsBack = false

export const openedPane = () => open

/** Links between panes replace each other: one step back leads to the hub from any of them. */
export async function openPane(key: string, by: 'card' | 'link' = 'card'): Promise<void> {
  const card = openCards().find((card) => card.key === key || card.tabs?.some(({ value }) => value === key))
  if (!card) return
  if (isCatalogCard(card.key)) return switchView('products')
  const next = await load(card, card.key === key ? lastTab(card.key) : (key as PaneKey))
  if (!next) return
  open?.view.left?.()
  open = next
  remember(card.key, by)
  hearBack()
  // Preferences may have stood open since another Owner changed them.
  void readSettingsRow()
  for (const { value } of card.tabs ?? [{ value: next.key }]) views.get(value)?.opened?.()
  redraw()
  window.scrollTo(0, 0)
  goOnAt(document.querySelector<HTMLElement>('#prefs-section-head h1'))
}

/** What is typed under one tab waits there while the person looks at the other. */
export async function openTab(key: PaneKey): Promise<void> {
  const next = open && (await load(open.card, key))
  if (!next) return
  open = next
  redraw()
}

async function load(card: PrefsCard, key: PaneKey): Promise<OpenPane | undefined> {
  const isCurrent = ask()
  const view = await viewOf(key, card.title)
  if (!view || !isCurrent() || activeView() !== 'preferences') return undefined
  if (card.tabs) sessionStore.set(LAST_TAB, key === 'booking' ? 'online' : 'team')
  return { card, key, view }
}

const LAST_TAB = 'tovrena.calpTab'
const lastTab = (key: PaneKey) => (key === 'calendar' && sessionStore.get(LAST_TAB) === 'online' ? 'booking' : key)

async function viewOf(key: PaneKey, title: string): Promise<PaneView | undefined> {
  const known = views.get(key)
  if (known) return known
  const pane = await loadPane(key)
  const view = pane && ('read' in pane ? new PaneForm(key, title, pane) : pane)
  if (view) views.set(key, view)
  return view
}

/** Nothing of the pane stays in the page: keys and tokens may have been typed there. */
export function closePane(): PrefsCard | undefined {
  ask()
  const closed = open
  open?.view.left?.()
  open = null
  if (closed) redraw()
  return closed?.card
}

/** Back to the hub, with the focus on the card of what was open. */
export function backToHub(): void {
  const closed = closePane()
  const card = document.querySelector<HTMLElement>(`#prefs-grid [data-key="${closed?.key}"]`)
  card?.scrollIntoView({ block: 'nearest' })
  goOnAt(card)
}

export function leavePane(): void {
  backToHub()
  if (history.state?.tovrenaPrefs) history.back()
}

/** Whether somebody left a card in the middle of changes. */
export const isUnsaved = ({ key, tabs }: PrefsCard) =>
  (tabs?.map(({ value }) => value) ?? [key]).some((pane) => views.get(pane)?.isUnsaved?.())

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

/** Leads to another pane, when that one is there. */
export function paneLink(key: PaneKey, title: string): TemplateResult {
  return hasPane(key) ? rows(row({ title, onOpen: () => void openPane(key, 'link') })) : html``
}
