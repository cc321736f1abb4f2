import './placeholder.css'
import { html, type TemplateResult } from 'lit-html'

/** The shape of a list while its rows are on their way. People hear the text: "Loading jobs…" */
export function placeholderRows(text: string, count = 5): TemplateResult {
  return html`<div class="ph" role="status">
    <span class="sr-only">${text}</span>
    <div class="lists-grid" aria-hidden="true">
      ${Array.from({ length: count }, () => html`<div class="ph-row"><i></i><div><i></i><i></i></div></div>`)}
    </div>
  </div>`
}
