import './page-head.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from './icons.ts'

export interface PageHeadOptions {
  title: string
  /** How many entries the page lists. */
  count?: number
  /** A few words beside the title, such as the period that is shown. */
  note?: unknown
  /** For pages below a view: where the arrow leads. Phones show the title only of these, their bar names the view. */
  back?: { label: string; onPress: () => void }
  /** Buttons at the end; at most one of them is the main one. */
  actions?: unknown
  /** Search, filters and order of what stands below. */
  filters?: unknown
}

/** What every page begins with. */
export function pageHead({ title, count, note, back, actions, filters }: PageHeadOptions): TemplateResult {
  return html`<header class="ph ${back ? 'ph-below' : ''}">
    ${
      back
        ? html`<button type="button" class="btn btn-icon ph-back" aria-label=${back.label} @click=${back.onPress}>
            ${icon('back')}
          </button>`
        : nothing
    }
    <div class="ph-title">
      <h1>${title}</h1>
      ${count === undefined ? nothing : html`<span class="ph-count">${count.toLocaleString()}</span>`}
      ${note ? html`<span class="ph-note">${note}</span>` : nothing}
    </div>
    ${actions ? html`<div class="ph-actions">${actions}</div>` : nothing}
    ${filters ? html`<div class="toolbar ph-filters">${filters}</div>` : nothing}
  </header>`
}
