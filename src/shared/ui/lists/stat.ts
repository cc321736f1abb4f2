import './stat.css'
import { html, nothing, type TemplateResult } from 'lit-html'

export interface Stat {
  label: string
  value: unknown
  /** How it changed, or what it is made of. */
  note?: unknown
  tone?: 'ok' | 'warn' | 'danger'
}

/** The figures that stand above a page. */
export function stats(figures: readonly Stat[], id?: string): TemplateResult {
  return html`<dl class="stats" id=${id ?? nothing}>
    ${figures.map(
      ({ label, value, note, tone }) => html`<div class="stat ${tone ? `tone-${tone}` : ''}">
        <dt>${label}</dt>
        <dd class="stat-value">${value}</dd>
        ${note ? html`<dd class="stat-note">${note}</dd>` : nothing}
      </div>`,
    )}
  </dl>`
}
