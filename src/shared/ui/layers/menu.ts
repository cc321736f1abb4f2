import './menu.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { type IconName, icon } from '../page/icons.ts'
import { pushLayer } from './layers.ts'

export interface MenuItem {
  label: string
  icon?: IconName
  /** Marks the place where the person is, or the choice in force. */
  current?: boolean
  /** Given by all items of a menu that is one choice out of several. */
  checked?: boolean
  danger?: boolean
  disabled?: boolean
  onPick?: () => void
  /** The entry is a link, such as one that opens the device's texting app. */
  href?: string
}

const GAP = 6
const EDGE = 8
const ENTRIES = 'button:enabled, a[href]'

let closeOpenMenu: ((returnFocus: boolean) => void) | null = null
let openTrigger: HTMLElement | null = null

/** Opens a menu at its button; on the button of the open menu it closes it. */
export function toggleMenu(trigger: HTMLElement, items: readonly MenuItem[], label = ''): void {
  const isOpen = openTrigger === trigger
  closeMenu()
  if (!isOpen) openMenu(trigger, items, label)
}

function closeMenu(): void {
  closeOpenMenu?.(true)
}

function entry(item: MenuItem): TemplateResult {
  const { label, checked, current, href, onPick } = item
  const content = html`${item.icon ? icon(item.icon) : nothing}<span>${label}</span>${current || checked ? icon('check', 'sm') : nothing}`
  const pick = () => {
    closeMenu()
    onPick?.()
  }
  if (href) {
    return html`<a role="menuitem" tabindex="-1" class="menu-item" href=${href} @click=${pick}>${content}</a>`
  }
  return html`<button
    type="button"
    role=${checked === undefined ? 'menuitem' : 'menuitemradio'}
    aria-checked=${checked === undefined ? nothing : String(checked)}
    tabindex="-1"
    class="menu-item ${item.danger ? 'menu-danger' : ''}"
    aria-current=${current ? 'true' : nothing}
    ?disabled=${item.disabled}
    @click=${pick}
  >
    ${content}
  </button>`
}

function openMenu(trigger: HTMLElement, items: readonly MenuItem[], label: string): void {
  const menu = document.createElement('div')
  menu.className = 'menu'
  menu.role = 'menu'
  menu.ariaLabel = label || trigger.ariaLabel || trigger.textContent.trim()
  render(items.map(entry), menu)
  // Inside a dialog the menu belongs to it: everything outside is hidden from screen readers.
  const dialog = trigger.closest('[aria-modal="true"]')
  ;(dialog?.parentElement ?? document.body).append(menu)
  placeBeside(menu, trigger)
  trigger.ariaExpanded = 'true'
  openTrigger = trigger

  const removeLayer = pushLayer({ box: menu, onEscape: closeMenu, passing: true })
  const outside = new AbortController()
  closeOpenMenu = (returnFocus) => {
    closeOpenMenu = openTrigger = null
    outside.abort()
    removeLayer()
    menu.remove()
    trigger.ariaExpanded = 'false'
    if (returnFocus) trigger.focus({ preventScroll: true })
  }
  const leave = ({ target }: Event) => {
    if (!menu.contains(target as Node) && !trigger.contains(target as Node)) closeOpenMenu?.(false)
  }
  const follow = ({ target }: Event) => {
    if (target !== menu) placeBeside(menu, trigger)
  }
  document.addEventListener('pointerdown', leave, { capture: true, signal: outside.signal })
  window.addEventListener('scroll', follow, { capture: true, signal: outside.signal })
  window.addEventListener('resize', follow, { signal: outside.signal })
  menu.addEventListener('keydown', moveInMenu)
  const first =
    menu.querySelector<HTMLElement>('[aria-current="true"], [aria-checked="true"]') ?? menu.querySelector(ENTRIES)
  ;(first as HTMLElement | null)?.focus({ preventScroll: true })
}

/** Below its button and in line with it, above it where there is more room, and never off the screen. */
export function placeBeside(menu: HTMLElement, trigger: HTMLElement, most = Number.POSITIVE_INFINITY): void {
  // Without its limit the menu forgets how far it is scrolled.
  const { scrollTop } = menu
  menu.style.maxHeight = ''
  const at = trigger.getBoundingClientRect()
  const { offsetWidth: width, offsetHeight: height } = menu
  const below = window.innerHeight - at.bottom - GAP - EDGE
  const above = at.top - GAP - EDGE
  const up = Math.min(height, most) > below && above > below
  const startsLeft = at.left + at.width / 2 <= window.innerWidth / 2
  const left = startsLeft ? at.left : at.right - width
  menu.style.left = `${Math.max(EDGE, Math.min(left, window.innerWidth - width - EDGE))}px`
  menu.style.maxHeight = `${Math.min(up ? above : below, most)}px`
  menu.style.bottom = up ? `${window.innerHeight - at.top + GAP}px` : ''
  menu.style.top = up ? '' : `${at.bottom + GAP}px`
  menu.scrollTop = scrollTop
}

export function moveInMenu(event: KeyboardEvent): void {
  const items = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>(ENTRIES)]
  const at = items.indexOf(document.activeElement as HTMLElement)
  if (event.key === ' ' && event.target instanceof HTMLAnchorElement) {
    event.preventDefault()
    event.target.click()
  }
  const next = {
    ArrowDown: items[(at + 1) % items.length],
    ArrowUp: items.at(at > 0 ? at - 1 : -1),
    Home: items[0],
    End: items.at(-1),
  }[event.key]
  if (!next) return
  event.preventDefault()
  next.focus()
}
