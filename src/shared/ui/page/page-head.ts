import './page-head.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from './icons.ts'

export interface PageHeadOptions {
  title: string | TemplateResult
  /** The title says more than the view's name, which phones show in their bar: they show it as well. */
  keepTitle?: boolean
  /** How many entries the page lists. */
  count?: number
  /** A few words beside the title, such as the period that is shown. */
  note?: unknown
  /** For pages below a view: where the arrow leads. */
  back?: { label: string; onPress: () => void }
  /** Buttons at the end. The main one of the screen is the frame's, which adds everything. */
  actions?: unknown
  /** Search, filters and order of what stands below. */
  filters?: unknown
}

/** The top of a page: the way back, its title, and what can be done with all that it lists. On phones the frame's bar has the title. */
export function pageHead(options: PageHeadOptions): TemplateResult {
  const { title, count, note, back, actions, filters, keepTitle = Boolean(back) } = options
  return html`<header class="page-head ${keepTitle ? 'page-titled' : ''}">
    ${
      back
        ? html`<button type="button" class="btn btn-icon page-back" aria-label=${back.label} @click=${back.onPress}>
            ${icon('back')}
          </button>`
        : nothing
    }
    <div class="page-title">
      <h1>${title}</h1>
      ${count === undefined ? nothing : html`<span class="page-count">${count.toLocaleString()}</span>`}
      ${note ? html`<span class="page-note">${note}</span>` : nothing}
    </div>
    ${actions ? html`<div class="flow line page-actions">${actions}</div>` : nothing}
    ${filters ? html`<div class="toolbar page-filters">${filters}</div>` : nothing}
  </header>`
}
