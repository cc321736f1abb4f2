import { html, nothing, type TemplateResult } from 'lit-html'
import { icon } from '../ui/page/icons.ts'
import type { ShellEntry } from './options.ts'

/** A button that leads to a view, in the section menu and in the drawer. */
export function viewEntry(
  entry: ShellEntry,
  currentView: string,
  onPick: (view: string) => void,
  place: 'menu' | 'drawer',
): TemplateResult {
  return html`<button
    type="button"
    class="entry shell-item"
    role=${place === 'menu' ? 'menuitem' : nothing}
    data-shell-view=${entry.view}
    aria-current=${entry.view === currentView ? 'page' : nothing}
    @click=${() => onPick(entry.view)}
  >
    ${icon(entry.icon)}<span>${entry.label}</span>${place === 'drawer' ? icon('chevr', 'sm') : nothing}
  </button>`
}
