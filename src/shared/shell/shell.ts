import './shell.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { focusables } from '../ui/layers/focus.ts'
import { measureKeyboard, onKeyboard } from '../ui/layers/keyboard.ts'
import { pushLayer } from '../ui/layers/layers.ts'
import { moveInMenu } from '../ui/layers/menu.ts'
import { keepFocus, rememberOpener } from '../ui/layers/opener.ts'
import { icon } from '../ui/page/icons.ts'
import { narrow } from '../ui/page/theme-first.ts'
import { sheetHead } from '../ui/sheet/sheet-head.ts'
import * as TovrenaBusinessSwitch from './business-switch.ts'
import { drawerContent } from './drawer.ts'
import { viewEntry } from './entry.ts'
import type { ShellClock, ShellEntry, ShellIdentity, ShellOptions } from './options.ts'
import { forgetSearch, SEARCH_HINT, searchContent } from './search-sheet.ts'

/** The phone and tablet chrome of both apps: top bar, section menu, drawer and sheets, at most one of them open. */

export type * from './options.ts'

type Overlay = 'drawer' | 'menu' | 'add' | 'search' | 'bell'

const OVERLAY_IDS: Record<Overlay, string> = {
  drawer: 'shell-drawer',
  menu: 'shell-section-menu',
  add: 'shell-add-sheet',
  search: 'shell-search-sheet',
  bell: 'shell-bell-sheet',
}
const DRAWER_OUT_MS = 220

let root: HTMLElement | null = null
let options: ShellOptions
let view = ''
let section: ShellEntry = { view: '', label: 'Calendar', icon: 'cal' }
let hasNews = false
let searchBuilt = false

let open: Overlay | null = null
let letGo: ((silent: boolean) => void) | null = null
let drawerLeaving: ReturnType<typeof setTimeout> | undefined

export function init(given: ShellOptions): void {
  root = document.getElementById('shell-root')
  if (!root) return
  options = { ...given }
  document.documentElement.classList.add('has-shell')
  narrow?.addEventListener('change', () => closeAll(true, true))
  draw()
  mountBusinessSwitch()
}

export function setView(name: string): void {
  if (!root) return
  view = name
  const entries = [...options.sections, ...options.manage, ...(options.foot ?? [])]
  section = entries.find((entry) => entry.view === name) ?? section
  draw()
}

export function setClock(changes: Partial<ShellClock>): void {
  if (!root || !options.clock) return
  options.clock = { ...options.clock, ...changes }
  keepFocus(draw)
}

export function setMessageDot(count: number): void {
  if (!root || !options.messageCenter) return
  options.messageCenter = { ...options.messageCenter, count }
  draw()
}

export function setIdentity(changes: Partial<ShellIdentity>): void {
  if (!root) return
  options.identity = { ...options.identity, ...changes }
  draw()
  mountBusinessSwitch()
}

export function refreshBell(): void {
  if (!root || !options.bell) return
  hasNews = options.bell.count() > 0
  draw()
}

export function openBell(trigger?: HTMLElement | null): void {
  const list = root?.querySelector<HTMLElement>('#shell-bell-list')
  if (!list) return
  options.bell?.renderInto(list)
  openOverlay('bell', trigger)
}

export function openSearch(trigger?: HTMLElement | null): void {
  if (!root || !options.search) return
  renderSearch()
  openOverlay('search', trigger)
}

/** Most people never search: the sheet is built when it is first wanted. */
export function renderSearch(): void {
  if (!root) return
  searchBuilt = true
  draw()
}

/** `silent` leaves the focus where it is, `instant` spares the drawer's way out. */
export function closeAll(silent = false, instant = false): void {
  if (!root) return
  const slides = open === 'drawer' && !instant && !matchMedia('(prefers-reduced-motion: reduce)').matches
  if (slides) drawerLeaving = setTimeout(drawerGone, DRAWER_OUT_MS)
  else if (instant) drawerGone()
  if (!open) return
  open = null
  draw()
  letGo?.(silent)
  letGo = null
}

function drawerGone(): void {
  if (drawerLeaving === undefined) return
  clearTimeout(drawerLeaving)
  drawerLeaving = undefined
  draw()
}

function openOverlay(name: Overlay, trigger: HTMLElement | null = null): void {
  closeAll(true, true)
  const box = document.getElementById(OVERLAY_IDS[name])!
  const returnFocus = rememberOpener(trigger ?? document.activeElement)
  open = name
  if (name === 'search') {
    forgetSearch()
    box.querySelector('input')!.value = ''
    measureKeyboard(box)
  }
  draw()
  const close = () => closeAll()
  const removeLayer = pushLayer({ box, onEscape: close, onBack: close })
  const stopMeasuring = name === 'search' ? onKeyboard(() => measureKeyboard(box)) : undefined
  letGo = (silent) => {
    stopMeasuring?.()
    removeLayer()
    if (!silent) returnFocus()
  }
  const first = box.querySelector<HTMLElement>('h2[tabindex]') ?? focusables(box)[0]
  first?.focus({ preventScroll: true })
}

/** The focus goes back first, so that what opens next returns it to a button that is still in sight. */
function leaveFor(next: () => void): void {
  closeAll()
  next()
}

function goTo(name: string): void {
  closeAll(false, true)
  options.go(name)
}

/** The switch draws itself into its slot for people with several businesses; a failed read is tried again. */
function mountBusinessSwitch(): void {
  const slot = document.getElementById('shell-bizswitch')
  if (!slot?.hidden || !options.businessSwitch) return
  void TovrenaBusinessSwitch.mount(slot, {
    ...options.businessSwitch,
    onOpen: () => closeAll(true, true),
    returnFocus: () => document.getElementById('shell-menu-btn'),
  })
}

function draw(): void {
  if (!root) return
  const { addActions = [], bell, search } = options
  render(
    html`${topBar()}
      <div id="shell-scrim" class="sheet-scrim shell-scrim" ?hidden=${!open} @click=${() => closeAll()}></div>
      <div
        id="shell-section-menu"
        class="shell-menu"
        role="menu"
        aria-label="Sections"
        ?hidden=${open !== 'menu'}
        @keydown=${moveInMenu}
      >
        ${options.sections
          .filter((entry) => options.canAccess(entry.view))
          .map((entry) => viewEntry(entry, view, goTo, 'menu'))}
      </div>
      <aside
        id="shell-drawer"
        class="shell-drawer ${drawerLeaving === undefined ? '' : 'shell-drawer-out'}"
        role="dialog"
        aria-modal="true"
        aria-label="Menu"
        ?hidden=${open !== 'drawer' && drawerLeaving === undefined}
        ?inert=${drawerLeaving !== undefined}
        @animationend=${drawerGone}
      >
        ${drawerContent(options, view, { onView: goTo, leaveFor })}
      </aside>
      ${addActions.length ? createSheet(addActions) : nothing}
      ${
        search && searchBuilt
          ? sheet('search', 'Search', searchContent({ search, redraw: draw, close: () => closeAll(), leaveFor }))
          : nothing
      }
      ${bell ? sheet('bell', 'Notifications', bellContent) : nothing}`,
    root,
  )
}

function topBar(): TemplateResult {
  const opener = (name: Overlay) => (event: Event) => openOverlay(name, event.currentTarget as HTMLElement)
  return html`<header id="shell-bar" class="shell-bar">
    <button
      type="button"
      id="shell-menu-btn"
      class="btn btn-icon"
      aria-label="Open menu"
      aria-haspopup="dialog"
      aria-expanded=${open === 'drawer'}
      @click=${opener('drawer')}
    >
      ${icon('menu', 'lg')}
    </button>
    <button
      type="button"
      id="shell-section-btn"
      class="shell-section"
      aria-haspopup="menu"
      aria-expanded=${open === 'menu'}
      @click=${(event: Event) => (open === 'menu' ? closeAll() : opener('menu')(event))}
    >
      <span id="shell-section-icon">${icon(section.icon)}</span>
      <span id="shell-section-label">${section.label}</span>
      ${icon('chev', 'sm')}
    </button>
    ${
      options.search
        ? html`<button
            type="button"
            id="shell-search-btn"
            class="btn btn-icon"
            aria-label=${SEARCH_HINT}
            aria-haspopup="dialog"
            @click=${(event: Event) => openSearch(event.currentTarget as HTMLElement)}
          >
            ${icon('search')}
          </button>`
        : nothing
    }
    ${
      options.bell
        ? html`<button
            type="button"
            id="shell-bell-btn"
            class="btn btn-icon"
            aria-label="Notifications"
            aria-haspopup="dialog"
            @click=${(event: Event) => openBell(event.currentTarget as HTMLElement)}
          >
            ${icon('bell')}<span id="shell-bell-dot" class="shell-dot" ?hidden=${!hasNews}></span>
          </button>`
        : nothing
    }
  </header>`
}

function createSheet(actions: NonNullable<ShellOptions['addActions']>): TemplateResult {
  const content = html`${sheetHead({ title: 'Create', titleId: 'shell-add-h', close: () => closeAll() })}
    <div class="shell-create">
      ${actions.map(
        ({ action, label, icon: name }) =>
          html`<button
            type="button"
            class="entry shell-item"
            data-shell-action=${action}
            @click=${() => leaveFor(() => options.onAdd?.(action))}
          >
            ${icon(name)}<span>${label}</span>
          </button>`,
      )}
    </div>`
  return html`${sheet('add', 'Create new', content)}
    <button
      type="button"
      id="shell-add-btn"
      class="btn btn-primary shell-add"
      aria-haspopup="dialog"
      @click=${(event: Event) => openOverlay('add', event.currentTarget as HTMLElement)}
    >
      ${icon('plus')}<span>Add</span>
    </button>`
}

const bellContent = html`${sheetHead({ title: 'Notifications', titleId: 'shell-bell-h', close: () => closeAll() })}
  <div id="shell-bell-list" class="stack-2"></div>`

function sheet(name: Overlay, label: string, content: TemplateResult): TemplateResult {
  return html`<section
    id=${OVERLAY_IDS[name]}
    class="sheet shell-sheet"
    role="dialog"
    aria-modal="true"
    aria-label=${label}
    ?hidden=${open !== name}
  >
    ${content}
  </section>`
}
