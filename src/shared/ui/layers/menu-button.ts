import { html, nothing, type TemplateResult } from 'lit-html'
import { type MenuItem, toggleMenu } from './menu.ts'

export interface MenuButtonOptions {
  id?: string
  className?: string
  content: unknown
  /** What people hear as the button's name, where its content does not say it. */
  label?: string
  menuLabel?: string
  items: readonly MenuItem[]
}

/** A button that opens a menu. */
export function menuButton({
  id,
  className = '',
  content,
  label,
  menuLabel,
  items,
}: MenuButtonOptions): TemplateResult {
  return html`<button
    type="button"
    id=${id ?? nothing}
    class="btn ${className}"
    aria-label=${label ?? nothing}
    aria-haspopup="menu"
    aria-expanded="false"
    @click=${(event: Event) => toggleMenu(event.currentTarget as HTMLElement, items, menuLabel)}
  >
    ${content}
  </button>`
}
