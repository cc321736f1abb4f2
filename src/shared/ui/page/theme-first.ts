import { deviceStore } from '../../platform/device-store.ts'

/**
 * Marks the page with the theme in force and the shell layout. Besides being part of `theme.ts` this runs inline in
 * the head of pages that ask for it with `<!-- theme first -->`: modules run late, and the first paint would flash.
 */

export type Mode = 'light' | 'dark'

const KEY = 'tovrena.theme'
const CHROME_COLOUR: Record<Mode, string> = { light: '#ffffff', dark: '#0a1628' }

const root = document.documentElement
export const prefersDark = media('(prefers-color-scheme: dark)')
const prefersLight = media('(prefers-color-scheme: light)')
/** Below 1024 pixels. In `em`, so that a person who reads large text on a wide screen gets the layout that has room for it. */
export const narrow = media('(max-width: 63.998em)')

markTheme(chosenTheme() ?? systemTheme())
markShell()

export function markTheme(mode: Mode): void {
  root.dataset.theme = mode
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', CHROME_COLOUR[mode])
}

export function markShell(): void {
  root.classList.toggle('shell-on', 'shellAlways' in root.dataset || Boolean(narrow?.matches))
}

export function chosenTheme(): Mode | null {
  const value = deviceStore.get(KEY)
  return value === 'light' || value === 'dark' ? value : null
}

export function chooseTheme(mode: Mode): void {
  deviceStore.set(KEY, mode)
}

export function systemTheme(): Mode {
  return prefersLight?.matches && !prefersDark?.matches ? 'light' : 'dark'
}

function media(query: string): MediaQueryList | null {
  return typeof matchMedia === 'function' ? matchMedia(query) : null
}
