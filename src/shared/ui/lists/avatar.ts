import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { initials } from '../../rules/jobs/job.ts'
import { inkOn } from '../../rules/settings/brand.ts'

export interface AvatarOptions {
  name: string | null | undefined
  /** Where the name alone does not tell them. */
  letters?: string
  /** Tells team members apart; people without a colour stay neutral. */
  colour?: string | null
  photo?: string | null
  size?: 'sm' | 'lg'
  /** Where the name does not stand beside the picture: people hear it, and see it as a tooltip. */
  alone?: boolean
}

/** A person's picture or initials. */
export function avatar(options: AvatarOptions): TemplateResult {
  const { name, colour, photo, size, alone, letters = initials(name) } = options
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

/** Several people in little room; a number counts those who have none. */
export function avatars(people: readonly AvatarOptions[], most = 3): TemplateResult {
  const more = people.length - most
  if (!people.length) {
    return html`<span class="avatars"><span class="avatar avatar-sm avatar-none" role="img" aria-label="Unassigned" title="Unassigned">+</span></span>`
  }
  return html`<span class="avatars"
    >${people.slice(0, most).map((person) => avatar({ size: 'sm', alone: true, ...person }))}${
      more > 0 ? html`<span class="avatars-more">+${more}</span>` : nothing
    }</span
  >`
}
