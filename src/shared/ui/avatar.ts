import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { inkOn } from '../rules/brand.ts'
import { initials } from '../rules/text.ts'

export interface AvatarOptions {
  name: string | null | undefined
  /** Tells team members apart; people without a colour stay neutral. */
  colour?: string | null
  photo?: string | null
  size?: 'sm' | 'lg'
  /** Where the name does not stand beside the picture: people hear it, and see it as a tooltip. */
  alone?: boolean
}

/** A person's picture or initials. */
export function avatar({ name, colour, photo, size, alone }: AvatarOptions): TemplateResult {
  const letters = initials(name) || '·'
  const fallBack = (event: Event) => (event.currentTarget as HTMLElement).replaceWith(letters)
  const image = html`<img src=${photo} alt="" loading="lazy" @error=${fallBack} />`
  return html`<span
    class="avatar ${size ? `avatar-${size}` : ''}"
    style=${colour ? `--of: ${colour}; --on: ${inkOn(colour)}` : nothing}
    role=${alone ? 'img' : nothing}
    aria-label=${(alone && name) || nothing}
    title=${(alone && name) || nothing}
    aria-hidden=${alone ? nothing : 'true'}
    >${photo ? keyed(`${photo} ${letters}`, image) : letters}</span
  >`
}

/** Several people in little room; the last place counts those who have none. */
export function avatars(people: readonly AvatarOptions[], most = 3): TemplateResult {
  const more = people.length - most
  return html`<span class="avatars"
    >${people.slice(0, most).map((person) => avatar({ size: 'sm', alone: true, ...person }))}${
      more > 0 ? html`<span class="avatars-more">+${more}</span>` : nothing
    }</span
  >`
}
