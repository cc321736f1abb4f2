/*
 * Draws a list of entries with a button to add one, or an empty state when there are none. The
 * caller prepares titles, lines and handlers, so nothing here knows what the entries are.
 * `mayEdit` governs both ways of changing something: opening a row and adding a new one.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { emptyState } from '../../../shared/ui/lists/empty-state.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import type { IconName } from '../../../shared/ui/page/icons.ts'

interface Entry {
  /** In place of that of the list. */
  sign?: IconName
  title: string
  /**
   * Falsy items, empty strings included, are skipped when drawn, so callers can write conditions
   * inline.
   */
  lines: readonly (string | null | undefined | false)[]
  isDefault: boolean
  /**
   * Not passed to the row when `mayEdit` is false; the row is then drawn without it.
   */
  onOpen: () => void
}

interface EntriesOptions {
  sign: IconName
  entries: readonly Entry[]
  none: string
  addLabel: string
  onAdd: () => void
  mayEdit: boolean
}

/** What a customer has several of, one of them the default; each opens its editor. */
export function entryList({ sign, entries, none, addLabel, onAdd, mayEdit }: EntriesOptions): TemplateResult {
  const line = (text: Entry['lines'][number]) => (text ? html`<span class="pf-line">${text}</span>` : nothing)
  // An entry's own icon goes before the list's, but the empty state uses the list's, having no
  // entry to ask.
  return html`<div class="stack-4">
    ${
      entries.length
        ? rows(
            entries.map(({ title, lines, isDefault, onOpen, ...entry }) =>
              row({
                lead: entry.sign ?? sign,
                title: html`${title} ${isDefault ? badge('Default', 'accent') : nothing}`,
                sub: lines.map(line),
                onOpen: mayEdit ? onOpen : undefined,
              }),
            ),
          )
        : emptyState({ icon: sign, title: none })
    }
    ${mayEdit ? html`<button type="button" class="btn btn-block" @click=${onAdd}>+ ${addLabel}</button>` : nothing}
  </div>`
}
