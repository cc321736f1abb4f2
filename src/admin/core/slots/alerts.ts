import './alerts.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { businessStore } from '../../../shared/business/business-store.ts'
import { dataState, onChange } from '../../../shared/business/store.ts'
import type { ConsoleView } from '../../../shared/rules/settings/permissions.ts'
import { listOf } from '../../../shared/rules/values/stored.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import { keepFocus } from '../../../shared/ui/layers/opener.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { activeView, isOpenable } from '../views.ts'

/**
 * What waits for the person: one line each above the views on wide screens, so that today's work stays in sight, and
 * cards behind the bell on phones.
 */
export interface AlertSource {
  /** Begins the ids of the panel (`<id>-panel`) and its list (`<id>-list`). */
  id: string
  /** The heading of the panel. */
  title: string
  /** The view that its cards open: whoever may not open it has nothing waiting there. */
  view?: ConsoleView
  /** The database ids of what waits. */
  ids(): string[]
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

const openSources = () => sources.filter(({ view }) => !view || isOpenable(view))
const waitingIds = () => openSources().flatMap((source) => source.ids())
export const alertCount = () => waitingIds().length

/** Draws the panels, the bell's dot and its list. */
function refreshAlerts(): void {
  if (isEarly) foldElsewhere()
  keepFocus(() => {
    drawPanels()
    TovrenaShell.refreshBell()
    if (bell) initShellBellRefresh(bell)
  })
}

export function initShellBellRefresh(element: HTMLElement): void {
  bell = element
  const cards = openSources().flatMap((source) => source.cards())
  render(cards.length ? cards : html`<p class="al-none">No new booking requests or comments</p>`, element)
}

onChange(refreshAlerts)

/**
 * What waited when the alerts were folded away on this device: anything new unfolds them. Folded on the calendar they stay
 * so there; other views begin with a single line above the work.
 */
const FOLDED = { calendar: 'tovrena.alerts.folded', elsewhere: 'tovrena.alerts.foldedElsewhere' }

let view: string | undefined
/** The person came to this view while it was still being read what waits: what comes then is nothing new. */
let isEarly = false

/** The person came to a view, or it begins anew. */
export function switchAlerts(): void {
  const isOther = view !== activeView()
  view = activeView()
  if (isOther && dataState.now === 'ready') foldElsewhere()
  drawPanels()
}

function foldElsewhere(): void {
  isEarly = dataState.all === 'loading'
  businessStore.setJson(FOLDED.elsewhere, waitingIds())
}

/**
 * How many lines stood open above the calendar last. Until all is read they keep their room: what comes late would push the
 * day's work away under the finger.
 */
const ROOM = 'tovrena.alerts.room'

function drawPanels(): void {
  const panels = document.getElementById('alerts')
  if (!panels) return
  const isOnCalendar = activeView() === 'calendar'
  const before = businessStore.get(ROOM) ?? ''
  const room = dataState.all === 'loading' ? before : ''
  panels.style.setProperty('--room', isOnCalendar ? room : room && '0')
  const view = panelsView()
  render(view === nothing && room ? html`<span></span>` : view, panels)
  if (dataState.all === 'loading' || !isOnCalendar) return
  const lines = panels.querySelectorAll('#al-panels:not([hidden]) > section > div > *').length
  const now = panels.childElementCount ? String(lines) : ''
  if (now !== before) businessStore.set(ROOM, now)
}

function panelsView(): TemplateResult | typeof nothing {
  const waiting = openSources()
    .map((source) => ({ source, cards: source.cards() }))
    .filter(({ cards }) => cards.length > 0)
  if (waiting.length === 0) return nothing
  const ids = waitingIds()
  const key = activeView() === 'calendar' ? FOLDED.calendar : FOLDED.elsewhere
  const folded = new Set(listOf(businessStore.getJson(key)))
  const open = ids.some((id) => !folded.has(id))
  const turn = () => {
    isEarly = false
    businessStore.setJson(key, open ? ids : [])
    drawPanels()
  }
  return html`<button type="button" class="al-fold" aria-expanded=${open} aria-controls="al-panels" @click=${turn}>
      ${icon(open ? 'chev' : 'chevr', 'sm')}
      ${waiting.map(({ source, cards }) => html`<span>${source.title} <span class="chip-count">${cards.length}</span></span>`)}
    </button>
    <div id="al-panels" ?hidden=${!open}>
      ${waiting.map(
        ({ source, cards }) =>
          html`<section id="${source.id}-panel" aria-labelledby="${source.id}-h">
            <h2 id="${source.id}-h" class="sr-only" tabindex="-1">${source.title}</h2>
            <div id="${source.id}-list" ${stepped(source.title)}>${cards}</div>
          </section>`,
      )}
    </div>`
}
