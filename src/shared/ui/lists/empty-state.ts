import { html, nothing, type TemplateResult } from 'lit-html'
import { type IconName, icon } from '../page/icons.ts'

export interface EmptyStateOptions {
  id?: string
  icon: IconName
  title: string
  /** What will stand here, or what to do about it. */
  hint?: unknown
  button?: { label: string; icon?: IconName; onPress: (event: Event) => unknown; main?: boolean }
}

/** Nothing to show: says why, and what the next step is. */
export function emptyState({ id, icon: name, title, hint, button }: EmptyStateOptions): TemplateResult {
  return html`<div class="empty" id=${id ?? nothing}>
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
