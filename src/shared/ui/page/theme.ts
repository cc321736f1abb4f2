import {
  chooseTheme,
  chosenTheme,
  type Mode,
  markShell,
  markTheme,
  narrow,
  prefersDark,
  systemTheme,
} from './theme-first.ts'

/** The device's light or dark theme, and the switch between the desktop chrome and the phone and tablet shell. */

export type { Mode }

declare global {
  interface DocumentEventMap {
    'tovrena:theme': CustomEvent<{ mode: Mode }>
  }
}

apply(chosenTheme() ?? systemTheme())
prefersDark?.addEventListener('change', () => {
  if (!chosenTheme()) apply(systemTheme())
})
narrow?.addEventListener('change', markShell)

export function get(): Mode {
  return document.documentElement.dataset.theme === 'light' ? 'light' : 'dark'
}

export function set(mode: string): void {
  const chosen: Mode = mode === 'light' ? 'light' : 'dark'
  chooseTheme(chosen)
  apply(chosen)
}

export function toggle(): void {
  set(get() === 'light' ? 'dark' : 'light')
}

function apply(mode: Mode): void {
  markTheme(mode)
  document.dispatchEvent(new CustomEvent('tovrena:theme', { detail: { mode } }))
}
