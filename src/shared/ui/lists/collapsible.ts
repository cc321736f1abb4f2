import './collapsible.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from '../page/icons.ts'

export interface CollapsibleOptions {
  label: unknown
  /** A badge or a time at the end of the line. */
  end?: unknown
  /** How it begins; afterwards the person decides. */
  open?: boolean
}

/** A line that opens what stands below it. */
export function collapsible({ label, end, open = false }: CollapsibleOptions, content: unknown): TemplateResult {
  return html`<details class="clps" ?open=${open}>
    <summary>
      ${icon('chevr', 'sm')}<span class="clps-label">${label}</span>${end ? html`<span>${end}</span>` : nothing}
    </summary>
    <div class="clps-body">${content}</div>
  </details>`
}
