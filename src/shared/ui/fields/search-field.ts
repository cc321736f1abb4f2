import './search-field.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { announce } from '../layers/announce.ts'
import { showToast } from '../layers/toast.ts'
import { icon } from '../page/icons.ts'

export interface SearchFieldOptions {
  id?: string
  /** What people hear as its name. */
  label: string
  placeholder?: string
  value: string
  /** Called at every keystroke, and with an empty text when the field is cleared. */
  onInput: (text: string) => void
}

export function searchField({ id, label, placeholder = label, value, onInput }: SearchFieldOptions): TemplateResult {
  const clear = (event: Event) => {
    onInput('')
    const input = (event.currentTarget as HTMLElement).parentElement!.querySelector('input')!
    input.value = ''
    input.focus()
  }
  return html`<div class="search">
    ${icon('search', 'sm')}<input
      type="search"
      id=${id ?? nothing}
      aria-label=${label}
      placeholder=${placeholder}
      autocomplete="off"
      enterkeyhint="search"
      .value=${live(value)}
      @input=${(event: Event) => onInput((event.currentTarget as HTMLInputElement).value)}
    /><button type="button" class="search-clear" aria-label="Clear search" @click=${clear}>${icon('x', 'sm')}</button>
  </div>`
}

interface FirstByEnter<Found> {
  /** What is found, as in "2 customers match". */
  things: string
  find: (query: string) => readonly Found[]
  nameOf: (found: Found) => string
  onChoose: (found: Found) => void
}

/**
 * Enter in a search takes the first match. The key does nothing else: it would save the form around the search, or press
 * the button that gets the focus back.
 */
export const firstByEnter =
  <Found>({ things, find, nameOf, onChoose }: FirstByEnter<Found>) =>
  (event: KeyboardEvent): void => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return
    event.preventDefault()
    const query = event.target.value.trim()
    const found = query ? find(query) : []
    const [first] = found
    if (!first) return
    onChoose(first)
    // Families share a name: whoever wanted another one has to see it.
    if (found.length > 1) showToast(`${found.length} ${things} match. Chosen: ${nameOf(first)}`)
    else announce(`Chosen: ${nameOf(first)}`)
  }
