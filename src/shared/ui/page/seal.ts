import { html, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { firstLetters } from '../../rules/values/text.ts'

/** A business's mark: its logo, or its initials when it has none or the image does not load. */
export function seal(name: string | null | undefined, logoUrl?: string | null): TemplateResult {
  const letters = firstLetters(name) || '·'
  const fallBack = (event: Event) => (event.currentTarget as HTMLElement).replaceWith(letters)
  const image = html`<img src=${logoUrl} alt="" loading="lazy" @error=${fallBack} />`
  // A later logo needs a new image: the one that failed has left the page.
  return html`<span class="seal" aria-hidden="true">${logoUrl ? keyed(`${logoUrl} ${letters}`, image) : letters}</span>`
}
