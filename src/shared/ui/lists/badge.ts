import { html, type TemplateResult } from 'lit-html'

export type Tone = 'ok' | 'info' | 'warn' | 'danger' | 'accent' | 'neutral'

/** A state in a word. Jobs have `statusBadge`. */
export const badge = (label: unknown, tone: Tone = 'neutral'): TemplateResult =>
  html`<span class="badge badge-${tone}">${label}</span>`
