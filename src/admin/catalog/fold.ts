import { html, nothing, type TemplateResult } from 'lit-html'
import { edit } from './controls.ts'
import { editor } from './load.ts'

interface FoldOptions {
  key: string
  name: string
  /** What people look for in the list: what it costs, and whether it can be booked. */
  summary: unknown
}

/** An entry of the catalog as a line with its prices, until somebody opens its form. */
export function foldable(options: FoldOptions, form: () => TemplateResult): TemplateResult {
  const { key, name, summary } = options
  const isOpen = editor.open.has(key)
  const turn = edit((event: Event) => {
    // What is open is drawn, not left to the browser.
    event.preventDefault()
    if (!editor.open.delete(key)) editor.open.add(key)
  })
  // Whoever may only read the catalog can't press its buttons, but opens its lines.
  return html`<section class="cat-item" aria-label=${name}>
    <details ?open=${isOpen}>
      <summary class="cat-fold" @click=${turn}>
        <h3>${name}</h3>
        ${isOpen ? nothing : html`<span class="cat-summary">${summary}</span>`}
      </summary>
      ${isOpen ? form() : nothing}
    </details>
  </section>`
}
