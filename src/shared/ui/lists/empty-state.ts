import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { announceNothingFound } from '../layers/announce.ts'
import { type IconName, icon } from '../page/icons.ts'

export interface EmptyStateOptions {
  id?: string
  icon: IconName
  title: string
  /** What will stand here, or what to do about it. */
  hint?: unknown
  /** A search or a filter left nothing: people hear it while they type or choose. */
  isNarrowed?: boolean
  button?: { label: string; icon?: IconName; onPress: (event: Event) => unknown; main?: boolean }
}

/** Nothing to show: says why, and what the next step is. */
export function emptyState({ id, icon: name, title, hint, isNarrowed, button }: EmptyStateOptions): TemplateResult {
  return html`<div class="empty" id=${id ?? nothing} ${ref(isNarrowed ? announceNothingFound : undefined)}>
    ${icon(name)}
    <p><strong>${title}</strong> ${hint ?? nothing}</p>
    ${
      button
        ? html`<button type="button" class="btn ${button.main ? 'btn-primary' : ''}" @click=${button.onPress}>
            ${button.icon ? icon(button.icon) : nothing}${button.label}
          </button>`
        : nothing
    }
  </div>`
}
