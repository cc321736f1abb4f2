import { measureKeyboard, onKeyboard } from '../../layers/keyboard.ts'
import { pushLayer } from '../../layers/layers.ts'
import { holdTyped } from '../../layers/typed.ts'
import { endQuestionOf } from './confirm.ts'
import { isField } from './snapshot.ts'

/** An open sheet or a shown page dialog. */
export interface SheetEntry {
  /** The outer element, scrim included. */
  readonly root: HTMLElement
  /** The panel that holds the form. */
  readonly el: HTMLElement
  requestClose(reason?: string): unknown
  isDirty(): boolean
}

const stack: SheetEntry[] = []
let stopFollowing: (() => void) | undefined

holdTyped('an open form', () => stack.some((entry) => entry.isDirty()))

export function top(): SheetEntry | undefined {
  return stack.at(-1)
}

/** Puts an entry on top and returns the function that takes it off. */
export function enter(entry: SheetEntry): () => void {
  if (stack.length === 0) stopFollowing = onKeyboard(followKeyboard)
  stack.push(entry)
  const removeLayer = pushLayer({
    box: entry.el,
    onEscape: () => entry.requestClose('escape'),
    onLeave: () => entry.requestClose(),
  })
  fitTop()
  return () => {
    const at = stack.indexOf(entry)
    if (at < 0) return
    stack.splice(at, 1)
    removeLayer()
    endQuestionOf(entry.el)
    if (stack.length === 0) stopFollowing?.()
    else fitTop()
  }
}

function fitTop(): void {
  const entry = top()
  if (entry) measureKeyboard(entry.root)
}

/** The sheet gets lower when the keyboard comes, and the field being written in would end up below its edge. */
function followKeyboard(): void {
  const entry = top()
  if (!entry) return
  const height = entry.el.clientHeight
  measureKeyboard(entry.root)
  const field = document.activeElement
  if (entry.el.clientHeight < height && isField(field) && entry.el.contains(field)) {
    field.scrollIntoView({ block: 'nearest' })
  }
}
