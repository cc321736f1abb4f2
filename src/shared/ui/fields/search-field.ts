import './search-field.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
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
