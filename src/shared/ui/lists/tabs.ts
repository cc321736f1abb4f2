import './tabs.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { moveAlong } from '../layers/focus.ts'

export interface Tab<V extends string> {
  value: V
  label: string
  count?: number
}

export interface TabsOptions<V extends string> {
  id?: string
  /** What people hear as the name of the whole bar. */
  label: string
  tabs: readonly Tab<V>[]
  value: V
  /** Id of the element whose content the tabs change. */
  panel?: string
  onPick: (value: V) => void
}

/** Different pages at one place. One value out of a few is a `segmented` choice, what a list shows are `filters`. */
export function tabs<V extends string>({ id, label, tabs, value, panel, onPick }: TabsOptions<V>): TemplateResult {
  return html`<div class="tabs" role="tablist" id=${id ?? nothing} aria-label=${label} @keydown=${(event: KeyboardEvent) => moveAlong(event)?.click()}>
    ${tabs.map((tab) => {
      const isOpen = tab.value === value
      return html`<button
        type="button"
        role="tab"
        data-value=${tab.value}
        aria-selected=${isOpen}
        aria-controls=${panel ?? nothing}
        tabindex=${isOpen ? 0 : -1}
        @click=${() => onPick(tab.value)}
      >
        ${tab.label}${tab.count === undefined ? nothing : html` <span class="chip-count">${tab.count}</span>`}
      </button>`
    })}
  </div>`
}
