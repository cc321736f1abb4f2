import { onBack } from '../platform/native.ts'
import { cycleTab } from './focus.ts'

/**
 * Everything that lies over the page, newest on top. The top layer alone hears Escape and keeps Tab inside; the page
 * behind neither scrolls nor reacts to those keys.
 */
export interface Layer {
  box: HTMLElement
  onEscape: () => void
  /** Given by layers that also close with the phone's back button. */
  onBack?: () => void
}

const stack: Layer[] = []

/** Puts a layer on top and returns the function that takes it away again. */
export function pushLayer(layer: Layer): () => void {
  if (stack.length === 0) {
    window.addEventListener('keydown', onKey, true)
    document.documentElement.classList.add('layer-open')
  }
  stack.push(layer)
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
    if (stack.length > 0) return
    window.removeEventListener('keydown', onKey, true)
    document.documentElement.classList.remove('layer-open')
  }
}

export function topLayer(): Layer | undefined {
  return stack.at(-1)
}

function onKey(event: KeyboardEvent): void {
  const top = topLayer()
  if (!top || (event.key !== 'Escape' && event.key !== 'Tab')) return
  event.stopImmediatePropagation()
  if (event.key === 'Tab') {
    cycleTab(event, top.box)
  } else {
    event.preventDefault()
    top.onEscape()
  }
}
