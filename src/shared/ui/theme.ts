/*
 * Applies a mode as soon as the module loads, the stored one or else the system's, and sets the
 * shell class by width. The root element's data-theme holds the current mode: get reads it back,
 * and set stores a choice before apply writes it there. Apply also recolours the meta tag and
 * dispatches the event, at load as well as on later changes.
 */
import { deviceStore } from '../platform/device-store.ts'

/**
 * The device's light or dark theme, and the switch between the desktop chrome and the phone and tablet shell. Runs
 * first on its page, so that nothing shows in the wrong theme.
 */

export type Mode = 'light' | 'dark'

declare global {
  interface DocumentEventMap {
    'tovrena:theme': CustomEvent<{ mode: Mode }>
  }
}

const KEY = 'tovrena.theme'
const CHROME_COLOUR: Record<Mode, string> = { light: '#ffffff', dark: '#0a1628' }

const root = document.documentElement
const prefersDark = media('(prefers-color-scheme: dark)')
const prefersLight = media('(prefers-color-scheme: light)')
const narrow = media('(max-width: 1023.98px)')

apply(stored() ?? ofSystem())
prefersDark?.addEventListener('change', () => {
  // A stored choice outranks the system, so a system change counts only while there is none.
  if (!stored()) apply(ofSystem())
})

switchShell()
narrow?.addEventListener('change', switchShell)

export function get(): Mode {
  return root.dataset.theme === 'light' ? 'light' : 'dark'
}

export function set(mode: string): void {
  const chosen: Mode = mode === 'light' ? 'light' : 'dark'
  deviceStore.set(KEY, chosen)
  apply(chosen)
}

export function toggle(): void {
  set(get() === 'light' ? 'dark' : 'light')
}

function apply(mode: Mode): void {
  root.dataset.theme = mode
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', CHROME_COLOUR[mode])
  document.dispatchEvent(new CustomEvent('tovrena:theme', { detail: { mode } }))
}

function stored(): Mode | null {
  const value = deviceStore.get(KEY)
  return value === 'light' || value === 'dark' ? value : null
}

function ofSystem(): Mode {
  // Without matchMedia both queries are null, which gives dark.
  return prefersLight?.matches && !prefersDark?.matches ? 'light' : 'dark'
}

function switchShell(): void {
  // The mere presence of data-shell-always keeps the shell on at any width.
  root.classList.toggle('shell-on', 'shellAlways' in root.dataset || Boolean(narrow?.matches))
}

function media(query: string): MediaQueryList | null {
  return typeof matchMedia === 'function' ? matchMedia(query) : null
}
