/*
 * Draws the search sheet and keeps the last question and its results in module state, so they
 * survive the shell's redraws. Typing goes through the debounced look, which stores the text,
 * searches and asks the shell to draw again. The shell calls forgetSearch before it opens the
 * sheet.
 */
import '../ui/fields/search-field.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { isPartMissing, missingNotice } from '../business/part-missing.ts'
import { debounce } from '../ui/fields/debounce.ts'
import { icon } from '../ui/page/icons.ts'
import { pullToClose } from '../ui/sheet/sheet-head.ts'
import type { SearchResult, ShellOptions } from './options.ts'

export const SEARCH_HINT = 'Search customers and jobs'

const QUIET_MS = 120
/**
 * Counted after trimming: "a" is treated as no question and brings back the hint, "ab" is
 * searched.
 */
const SHORTEST = 2

interface SearchActions {
  search: NonNullable<ShellOptions['search']>
  redraw: () => void
  close: () => void
  /** Closes the sheet and then opens the chosen result. */
  leaveFor: (next: () => void) => void
}

let asked = ''
let results: readonly SearchResult[] = []
/** Whether everything was there when the results were found. */
let foundInAll = false

const look = debounce((text: string, { search, redraw }: SearchActions) => {
  asked = text.length < SHORTEST ? '' : text
  find(search)
  redraw()
}, QUIET_MS)

function find(search: SearchActions['search']): void {
  // Noted at the time of the search, so that searchContent can tell whether these results may be
  // incomplete.
  foundInAll = !isPartMissing()
  results = asked ? search(asked) : []
}

export function forgetSearch(): void {
  // Without this, text typed just before the reset would still be searched and fill the results
  // again.
  look.cancel()
  asked = ''
  results = []
}

export function searchContent(actions: SearchActions): TemplateResult {
  // Repeats a search made while records were missing, once they are all there. find then sets
  // foundInAll, so later draws don't search again.
  if (asked && !foundInAll && !isPartMissing()) find(actions.search)
  // "No matches" appears only if everything was there to search; before that the note stays empty.
  const note = !asked ? SEARCH_HINT : results.length || !foundInAll ? '' : `No matches for “${asked}”`
  // The input has no value binding, so redraws keep the typed text and the shell empties the field
  // itself on opening.
  return html`<div class="shell-search-head" @pointerdown=${pullToClose(actions.close)}>
      <div class="sheet-grip"></div>
      <div class="search">
      ${icon('search')}
      <input
        id="shell-search-input"
        type="search"
        inputmode="search"
        enterkeyhint="search"
        autocomplete="off"
        placeholder=${SEARCH_HINT}
        aria-label=${SEARCH_HINT}
        @input=${(event: Event) => look((event.currentTarget as HTMLInputElement).value.trim(), actions)}
      />
      <button type="button" id="shell-search-close" class="btn btn-icon" aria-label="Close search" @click=${actions.close}>
        ${icon('x')}
        </button>
      </div>
    </div>
    <div id="shell-search-results" class="shell-results">
      <p class="if-any shell-note" role="status">${note}</p>
      ${asked ? missingNotice('customers and jobs') : nothing}
      ${results.map(
        (result) =>
          html`<button type="button" class="entry shell-item" @click=${() => actions.leaveFor(result.open)}>
            ${icon(result.kind === 'customer' ? 'users' : 'jobs')}
            <span class="shell-result"
              ><strong>${result.title}</strong>${result.subtitle ? html`<small class="muted small">${result.subtitle}</small>` : nothing}</span
            >
          </button>`,
      )}
    </div>`
}
