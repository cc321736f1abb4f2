import { announce } from '../layers/announce.ts'
import { goOnAt } from '../layers/focus.ts'
import { isReachable } from '../layers/opener.ts'

const HEADING = 'h1, h2, h3, h4, legend'

/**
 * For `@click` on what takes an entry out of a list at once. The entry's neighbour has the same button, and a second press
 * must not take that one, too: the focus goes to the heading above, unless `remove` leads it on.
 */
export const removes = (name: string, remove: () => unknown) => (event: Event) => {
  const headings = headingsAbove(event.currentTarget as Element)
  focusFirst(headings)
  remove()
  // The nearest one may have been the entry's own.
  if (document.activeElement === document.body) focusFirst(headings)
  announce(`${name} removed`)
}

const focusFirst = (headings: HTMLElement[]) => goOnAt(headings.find(isReachable) ?? null)

/** The nearest first. */
function headingsAbove(element: Element): HTMLElement[] {
  const found: HTMLElement[] = []
  for (let at: Element | null = element; at && at !== document.body; at = at.parentElement) {
    for (let before = at.previousElementSibling; before; before = before.previousElementSibling) {
      if (before.matches(HEADING)) found.push(before as HTMLElement)
      else found.push(...[...before.querySelectorAll<HTMLElement>(HEADING)].reverse())
    }
  }
  return found
}
