import './list-controls.css'
import { html, type TemplateResult } from 'lit-html'
import { icon } from '../../../shared/ui/page/icons.ts'

/** What the console's lists are narrowed and ordered with. */

export type Direction = 'desc' | 'asc'

/** Newest or oldest first, for a list by dates. */
export function sortButton(id: string, direction: Direction, onChange: (direction: Direction) => void): TemplateResult {
  const order = direction === 'desc' ? 'Newest first' : 'Oldest first'
  return html`<button
    type="button"
    id=${id}
    class="btn sort-button"
    data-dir=${direction}
    aria-label="Sort: ${order.toLowerCase()}"
    @click=${() => onChange(direction === 'desc' ? 'asc' : 'desc')}
  >
    ${icon('sort', 'sm')}<span>${order}</span>
  </button>`
}
