import { pushLayer } from '../layers.ts'

/** An open sheet or a shown page dialog. */
export interface SheetEntry {
  /** The outer element, scrim included. */
  readonly root: HTMLElement
  /** The panel that holds the form. */
  readonly el: HTMLElement
  requestClose(reason?: string): void
}

const stack: SheetEntry[] = []

export function top(): SheetEntry | undefined {
  return stack.at(-1)
}

/** Puts an entry on top and returns the function that takes it off. */
export function enter(entry: SheetEntry): () => void {
  if (stack.length === 0) followKeyboard('addEventListener')
  stack.push(entry)
  const removeLayer = pushLayer({ box: entry.el, onEscape: () => entry.requestClose('escape') })
  fitTop()
  return () => {
    const at = stack.indexOf(entry)
    if (at < 0) return
    stack.splice(at, 1)
    removeLayer()
    if (stack.length === 0) followKeyboard('removeEventListener')
    else fitTop()
  }
}

function followKeyboard(change: 'addEventListener' | 'removeEventListener'): void {
  window[change]('resize', fitTop)
  window.visualViewport?.[change]('resize', fitTop)
  window.visualViewport?.[change]('scroll', fitTop)
}

/** Keeps the footer above the on-screen keyboard, which covers the page without making it smaller. */
function fitTop(): void {
  const view = window.visualViewport
  const covered = view ? Math.max(0, window.innerHeight - view.height - view.offsetTop) : 0
  const style = top()?.root.style
  style?.setProperty('--es-kb', `${Math.round(covered)}px`)
  style?.setProperty('--es-vh', `${Math.round(view?.height ?? window.innerHeight)}px`)
}
