import { html, nothing, type TemplateResult } from 'lit-html'

export interface CardOptions {
  id?: string
  title?: string
  /** A line below the title. */
  sub?: unknown
  /** A badge, or buttons of the whole card. */
  actions?: unknown
}

/** One subject in a frame. Lists in it reach from edge to edge. */
export function card({ id, title, sub, actions }: CardOptions, content: unknown): TemplateResult {
  return html`<section class="card" id=${id ?? nothing} aria-label=${title ?? nothing}>
    ${
      title
        ? html`<header class="card-head">
            <h2 class="card-title" id=${id ? `${id}-title` : nothing}>${title}</h2>
            ${actions ?? nothing} ${sub ? html`<p class="row-sub">${sub}</p>` : nothing}
          </header>`
        : nothing
    }
    ${content}
  </section>`
}
