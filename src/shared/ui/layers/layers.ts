import { onBack } from '../../platform/native.ts'
import { cycleTab, hasStopAhead } from './focus.ts'
import { endSuccesses } from './toast.ts'

/**
 * Everything that lies over the page, newest on top. The top layer alone hears Escape and keeps Tab inside; the page
 * behind neither scrolls nor reacts to those keys.
 */
export interface Layer {
  box: HTMLElement
  onEscape: () => void
  /** Closes all of it, where Escape may take only a step back; settles once it closed or the person chose to stay. */
  onLeave?: () => unknown
  /** Given by layers that also close with the phone's back button. */
  onBack?: () => void
  /** A question that has to be answered first: layers that open later lie below it. */
  alwaysOnTop?: boolean
  /** Menus and lists: the page behind stays alive, and Tab closes them and moves on. */
  passing?: boolean
  /** What Tab does before it moves on, in place of `onEscape`. */
  onTab?: () => void
  /** For passing layers with several stops: Tab walks through them before it closes the layer. */
  tabStops?: boolean
}

const stack: Layer[] = []

/** Puts a layer on top and returns the function that takes it away again. */
export function pushLayer(layer: Layer): () => void {
  if (stack.length === 0) window.addEventListener('keydown', onKey, true)
  const question = stack.findIndex((other) => other.alwaysOnTop)
  const at = question < 0 || layer.alwaysOnTop || layer.passing ? stack.length : question
  if (!layer.passing) {
    putInFront(layer, stack.slice(0, at))
    endSuccesses()
  }
  stack.splice(at, 0, layer)
  lockPage()
  const stopBack =
    layer.onBack &&
    onBack(() => {
      layer.onBack?.()
      return true
    })
  return () => {
    const at = stack.indexOf(layer)
    if (at < 0) return
    stack.splice(at, 1)
    stopBack?.()
    lockPage()
    if (stack.length === 0) window.removeEventListener('keydown', onKey, true)
  }
}

export function topLayer(): Layer | undefined {
  return stack.at(-1)
}

/** The layer that people work in, below menus and lists that are open; none while they are on the page. */
export const topDialog = () => stack.findLast((layer) => !layer.passing)?.box

/** Closes whatever is open, the top first. Answers whether all of it is gone: people may want to stay. */
export async function closeLayers(): Promise<boolean> {
  for (let top = topLayer(); top; top = topLayer()) {
    await (top.onLeave ?? top.onEscape)()
    if (stack.includes(top)) return false
  }
  return true
}

/** Each kind of layer has its level on the screen, but what opens later is what the person asked for. */
function putInFront({ box }: Layer, others: Layer[]): void {
  const below = others.findLast((layer) => !layer.passing)
  const front = levelOf(box)
  const level = below && levelOf(below.box)
  if (front && level && front.z < level.z) front.element.style.zIndex = String(level.z)
}

function levelOf(box: HTMLElement): { element: HTMLElement; z: number } | undefined {
  for (let element: HTMLElement | null = box; element; element = element.parentElement) {
    const { zIndex } = getComputedStyle(element)
    if (zIndex !== 'auto') return { element, z: Number(zIndex) }
  }
  return undefined
}

function lockPage(): void {
  const root = document.documentElement
  const lock = stack.some((layer) => !layer.passing)
  if (lock === root.classList.contains('es-lock')) return
  // The room of a scroll bar stays taken, so that the page does not jump sideways; a scrim covers it with the page.
  const scrollBar = window.innerWidth - root.clientWidth
  root.style.paddingInlineEnd = lock && scrollBar > 0 ? `${scrollBar}px` : ''
  root.classList.toggle('es-lock', lock)
}

function onKey(event: KeyboardEvent): void {
  if (event.key === 'Tab') onTab(event)
  else if (event.key === 'Escape') {
    event.stopImmediatePropagation()
    event.preventDefault()
    topLayer()?.onEscape()
  }
}

function onTab(event: KeyboardEvent): void {
  let top = topLayer()
  while (top?.passing) {
    if (top.tabStops && hasStopAhead(event, top.box)) return
    if (top.onTab) top.onTab()
    else top.onEscape()
    if (topLayer() === top) break
    top = topLayer()
  }
  if (!top || top.passing) return
  event.stopImmediatePropagation()
  cycleTab(event, top.box)
}
