import './save-bar.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { busyClick } from '../page/busy.ts'

export interface SaveBarOptions {
  /** Nothing shows until something differs from what is stored. */
  isChanged: boolean
  /** Why the last try did not work. */
  error?: string
  saveLabel?: string
  onSave: () => unknown
  onDiscard: () => void
}

/** For forms that are pages: stays in sight at the bottom as long as something is unsaved. */
export function saveBar(options: SaveBarOptions): TemplateResult | typeof nothing {
  const { isChanged, error, saveLabel = 'Save', onSave, onDiscard } = options
  if (!isChanged) return nothing
  const save = busyClick(onSave)
  return html`<div class="save-bar" role="group" aria-label="Unsaved changes">
    <p role="status" class=${error ? 'is-error' : ''}>${error || 'Unsaved changes'}</p>
    <div>
      <button type="button" class="btn" @click=${onDiscard}>Discard</button>
      <button type="button" class="btn btn-primary" @click=${save}>${saveLabel}</button>
    </div>
  </div>`
}
