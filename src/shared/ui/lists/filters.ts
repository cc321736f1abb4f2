import { html, nothing, type TemplateResult } from 'lit-html'
import { oneStop } from './stepped.ts'

export interface Filter<V extends string> {
  value: V
  label: string
  /** A text while it is not known yet. */
  count?: number | string
}

export interface FiltersOptions<V extends string> {
  id?: string
  /** What people hear as the name of the whole line. */
  label: string
  filters: readonly Filter<V>[]
  /** The one in force, or several that hold together. */
  value: V | readonly V[]
  onPick: (value: V) => void
}

/** What a list leaves out. The line scrolls sideways where it is too long. */
export function filters<V extends string>({ id, label, filters, value, onPick }: FiltersOptions<V>): TemplateResult {
  const isOn = (filter: V) => (typeof value === 'string' ? filter === value : value.includes(filter))
  return html`<div class="chips" role="toolbar" id=${id ?? nothing} aria-label=${label} ${oneStop()}>
    ${filters.map(
      (filter) =>
        html`<button
          type="button"
          class="chip"
          data-value=${filter.value}
          aria-pressed=${isOn(filter.value)}
          @click=${() => onPick(filter.value)}
        >
          ${filter.label}${filter.count === undefined ? nothing : html` <span class="chip-count">${filter.count}</span>`}
        </button>`,
    )}
  </div>`
}
