import './show-more.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { whileBusy } from '../page/busy.ts'

export interface ShowMoreOptions {
  id?: string
  shown: number
  /** Left out while nobody knows how many there are. */
  total?: number
  /** Needed where the total is unknown. */
  isDone?: boolean
  /** What is counted: "jobs". */
  things: string
  label?: string
  /** Failures are the caller's to show. */
  onMore: () => unknown
  /** Asks for more as soon as somebody scrolls near the end. For lists that are in memory already. */
  byScrolling?: boolean
}

const onNear = new WeakMap<Element, () => unknown>()
const nearing = new IntersectionObserver(
  (entries) => {
    for (const { isIntersecting, target } of entries) if (isIntersecting) onNear.get(target)?.()
  },
  { rootMargin: '200px' },
)

/** Every drawing looks anew: after more was added the end may still be near. */
const watch = (onMore: () => unknown) => (element?: Element) => {
  if (!element) return
  onNear.set(element, onMore)
  nearing.unobserve(element)
  nearing.observe(element)
}

/** Stands under a long list, and out of sight once everything is shown. */
export function showMore(options: ShowMoreOptions): TemplateResult {
  const { shown, total, things, id, label = 'Show more', isDone = total !== undefined && shown >= total } = options
  const allShown = shown > 1 ? `All ${shown} ${things}` : nothing
  return html`<div class="more" ${ref(options.byScrolling && !isDone ? watch(options.onMore) : undefined)}>
    <p tabindex="-1" class=${isDone ? 'sr-only' : nothing}>
      ${isDone ? allShown : total === undefined ? nothing : `${shown} of ${total} ${things}`}
    </p>
    ${
      isDone
        ? nothing
        : html`<button type="button" class="btn" id=${id ?? nothing} @click=${(event: Event) => more(event, options)}>${label}</button>`
    }
  </div>`
}

async function more(event: Event, { onMore }: ShowMoreOptions): Promise<void> {
  const button = event.currentTarget as HTMLElement
  const line = button.parentElement?.querySelector('p')
  await whileBusy(button, async () => onMore())
  // The last page takes the button away, and the keyboard's place in the list with it.
  requestAnimationFrame(() => {
    if (!button.isConnected) line?.focus({ preventScroll: true })
  })
}
