import './movable-list.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { announce } from '../layers/announce.ts'
import { focusables } from '../layers/focus.ts'
import { icon } from '../page/icons.ts'

export interface MovableListOptions<Item> {
  id?: string
  label: string
  items: readonly Item[]
  keyOf: (item: Item) => unknown
  /** What people hear: "Move Full detail up". */
  nameOf: (item: Item) => string
  content: (item: Item, at: number) => unknown
  /** Further buttons at the end of an entry. */
  actions?: (item: Item, at: number) => unknown
  disabled?: boolean
  /** Gets the items in their new order. */
  onMove: (items: Item[]) => unknown
}

/** A list that people put in order. The pressed button stays under the finger and keeps the focus. */
export function movableList<Item>(options: MovableListOptions<Item>): TemplateResult {
  const { id, label, items, keyOf, nameOf, content, actions, disabled } = options
  const button = (item: Item, at: number, by: 1 | -1) => {
    const direction = by < 0 ? 'up' : 'down'
    return html`<button
      type="button"
      class="btn btn-icon"
      data-move=${direction}
      aria-label="Move ${nameOf(item)} ${direction}"
      ?disabled=${disabled || !(at + by in items)}
      @click=${(event: Event) => move(event, options, at, by)}
    >
      ${icon(by < 0 ? 'chevu' : 'chev')}
    </button>`
  }
  return html`<ul id=${id ?? nothing} class="plain-list mvl lists-grid" role="list" aria-label=${label}>
    ${repeat(
      items,
      keyOf,
      (item, at) => html`<li>
        <div class="mvl-content">${content(item, at)}</div>
        ${button(item, at, -1)}${button(item, at, 1)}${actions?.(item, at) ?? nothing}
      </li>`,
    )}
  </ul>`
}

async function move<Item>(event: Event, options: MovableListOptions<Item>, at: number, by: 1 | -1): Promise<void> {
  const { items, nameOf, onMove } = options
  const list = (event.currentTarget as Element).closest('ul')!
  const moved = [...items]
  const [item] = moved.splice(at, 1) as [Item]
  moved.splice(at + by, 0, item)
  await onMove(moved)
  // The screen draws the new order first; elements that change places lose the focus.
  requestAnimationFrame(() => {
    const entry = list.children[at + by]
    const same = entry?.querySelector<HTMLElement>(`[data-move="${by < 0 ? 'up' : 'down'}"]:enabled`)
    const target = same ?? (entry && focusables(entry)[0])
    target?.focus()
    announce(`${nameOf(item)}, ${at + by + 1} of ${items.length}`)
  })
}
