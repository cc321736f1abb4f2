import './save-bar.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { announce } from '../layers/announce.ts'
import { busyClick } from '../page/busy.ts'
import { isField } from './edit-sheet/snapshot.ts'

export interface SaveBarOptions {
  /** Nothing shows until something differs from what is stored. */
  isChanged: boolean
  /** Why the last try did not work. */
  error?: string
  saveLabel?: string
  onSave: () => unknown
  onDiscard: () => void
}

/** Says what waits and, where there is a keyboard, how it is saved: the buttons may be hundreds of fields away. */
export const unsaved = () =>
  html`<span ${ref((note) => tellUnsaved(note))}>Unsaved changes<span class="by-keys"> · Enter in a field saves them</span></span>`

const told = new WeakSet<Element>()

function tellUnsaved(note?: Element): void {
  if (!note || told.has(note)) return
  told.add(note)
  announce('Unsaved changes. Enter in a field saves them.')
}

/** For `@keydown` of a form that is a page. Enter saves, as it does in the browser's own forms. */
export const saveByEnter = (save: () => unknown) => (event: KeyboardEvent) => {
  const { key, target, defaultPrevented, isComposing, repeat } = event
  const isLine = isField(target) && target instanceof HTMLInputElement && !NO_TEXT.test(target.type)
  if (key !== 'Enter' || defaultPrevented || isComposing || repeat || !isLine) return
  // The field takes over what was typed only after this.
  setTimeout(async () => {
    const saving = save()
    // The form takes no focus while it is saved.
    const meanwhile = document.activeElement
    await saving
    if (document.activeElement === meanwhile) target.focus({ preventScroll: true })
  })
}

const NO_TEXT = /^(checkbox|radio|file|search)$/

/** For forms that are pages: stays in sight at the bottom as long as something is unsaved. */
export function saveBar(options: SaveBarOptions): TemplateResult | typeof nothing {
  const { isChanged, error, saveLabel = 'Save', onSave, onDiscard } = options
  if (!isChanged) return nothing
  const save = busyClick(onSave)
  return html`<div class="save-bar" role="group" aria-label="Unsaved changes">
    <p role="status" class=${error ? 'is-error' : ''}>${error || unsaved()}</p>
    <div>
      <button type="button" class="btn" @click=${onDiscard}>Discard</button>
      <button type="button" class="btn btn-primary" @click=${save}>${saveLabel}</button>
    </div>
  </div>`
}
