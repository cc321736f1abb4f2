/*
 * Draws entries as an ordered list, one item each, without sorting or filtering them; an empty
 * array gives an empty list.
 */
import './timeline.css'
import { html, type TemplateResult } from 'lit-html'
import { type IconName, icon } from '../page/icons.ts'

export interface TimelineEntry {
  /**
   * Falls back to 'activity' when left out.
   */
  icon?: IconName
  /**
   * Becomes a class on the item: 'warn' gives `tl-warn`, and no tone leaves the class empty.
   */
  tone?: 'ok' | 'warn' | 'danger'
  content: unknown
  /** Who and when: "Jordan Reyes · Jun 12, 9:04 AM". */
  note?: string
}

/** What happened, in the order given. */
export function timeline(label: string, entries: readonly TimelineEntry[]): TemplateResult {
  return html`<ol class="plain-list tl" role="list" aria-label=${label}>
    ${entries.map(
      ({ icon: name = 'activity', tone, content, note }) => html`<li class=${tone ? `tl-${tone}` : ''}>
        <span class="tl-mark" aria-hidden="true">${icon(name, 'sm')}</span>
        <div class="tl-text">${content}<small>${note}</small></div>
      </li>`,
    )}
  </ol>`
}
