import { html, nothing, type TemplateResult } from 'lit-html'

export interface CardOptions {
  id?: string
  title?: string
  /** Names a card without a title to those who hear the page. */
  label?: string
  /** 3 where the page around the cards has a heading of the second level. */
  level?: 2 | 3
  /** A line below the title. */
  sub?: unknown
  /** A badge, or buttons of the whole card. */
  actions?: unknown
}

/** One subject in a frame. Lists in it reach from edge to edge. */
export function card(options: CardOptions, content: unknown): TemplateResult {
  const { id, title, label = title } = options
  return html`<section class="card" id=${id ?? nothing} aria-label=${label ?? nothing}>
    ${title ? head(options, title) : nothing} ${content}
  </section>`
}

function head({ id, level, sub, actions }: CardOptions, title: string): TemplateResult {
  const titleId = id ? `${id}-title` : nothing
  return html`<header class="card-head">
    ${
      level === 3
        ? html`<h3 class="card-title" id=${titleId}>${title}</h3>`
        : html`<h2 class="card-title" id=${titleId}>${title}</h2>`
    }
    ${actions ?? nothing} ${sub ? html`<p class="row-sub">${sub}</p>` : nothing}
  </header>`
}
