import './tick-box.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'

export interface TickBoxOptions {
  id?: string
  label: unknown
  checked: boolean
  onChange: (on: boolean) => void
}

/** One of many that can be chosen together. A setting that is on or off is a `switchRow`. */
export const tickBox = ({ id, label, checked, onChange }: TickBoxOptions): TemplateResult =>
  html`<label class="tick">
    <input
      type="checkbox"
      id=${id ?? nothing}
      .checked=${live(checked)}
      @change=${(event: Event) => onChange((event.currentTarget as HTMLInputElement).checked)}
    />
    ${label}
  </label>`
