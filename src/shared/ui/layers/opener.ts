import { focusables, goOnAt } from './focus.ts'
import { topDialog } from './layers.ts'

/** Where the keyboard goes on once a layer closes, or after what it was on went away. */

/** Whether an element can take the focus: still on the page, visible and of use. */
export function isReachable(element: Element | null | undefined): element is HTMLElement {
  return isUsable(element) && element.getClientRects().length > 0
}

/** Asks nothing that makes the browser lay out the page. */
const isUsable = (element: Element | null | undefined): element is HTMLElement =>
  element instanceof HTMLElement && element.isConnected && !element.closest(':disabled, [hidden], [inert]')

/** Of lists whose buttons act at once: after one entry went, a second press must not act on the next one. */
const LIST_HEADING = ':scope > h2[tabindex="-1"]'

/** What people go on with in a box that names it, as in `data-goes-on="textarea"`. */
function namedIn(box: HTMLElement): HTMLElement | undefined {
  const { goesOn } = box.dataset
  return (goesOn && box.querySelector<HTMLElement>(goesOn)) || undefined
}

/**
 * Remembers who opened a layer and gives back the function that returns the focus there. Lists are often drawn anew
 * after a save: then the opener's twin takes it, else what is left around it. Nothing behind an open layer does.
 */
export function rememberOpener(opener: Element | null = document.activeElement): () => void {
  const twin = opener && likeness(opener)
  const surroundings = ancestors(opener)
  // What looks the same and stood there already belongs to another entry: a second press would act on that one.
  const others = new Set<Element>(opener ? document.getElementsByTagName(opener.tagName) : [])
  return () => {
    const dialog = topDialog()
    const inFront = (element: Element) => isReachable(element) && (!dialog || dialog.contains(element))
    const near = surroundings.filter(inFront)
    const findTwin = (box: Element) =>
      [...box.getElementsByTagName(opener!.tagName)].find(
        (other) => !others.has(other) && inFront(other) && likeness(other) === twin,
      )
    const target =
      opener && opener !== document.body && inFront(opener)
        ? opener
        : (firstOf(near, findTwin) ??
          firstOf(near, namedIn) ??
          firstOf(near, (box) => box.querySelector(LIST_HEADING) ?? undefined) ??
          firstOf(dialog ? [...near, dialog] : near, (box) => nextIn(box, opener)) ??
          dialog)
    goOnAt((target as HTMLElement | null | undefined) ?? null)
  }
}

/**
 * Draws, and finds another place for the focus when the new drawing has no use for the element that had it. In a text that
 * others added to, the cursor stays where the person types.
 */
export function keepFocus(draw: () => void): void {
  const focused = document.activeElement
  const goOn = rememberOpener(focused)
  const keepCursor = isText(focused) && rememberCursor(focused)
  draw()
  if (keepCursor) keepCursor()
  const now = document.activeElement
  if (focused !== document.body && !isUsable(focused) && (now === focused || now === document.body)) goOn()
}

const isText = (element: Element | null): element is HTMLTextAreaElement | HTMLInputElement =>
  element instanceof HTMLTextAreaElement || (element instanceof HTMLInputElement && element.selectionStart !== null)

/** Browsers put it at the end of a text that is set anew. */
function rememberCursor(field: HTMLTextAreaElement | HTMLInputElement): () => void {
  const { value, selectionStart, selectionEnd } = field
  const placeIn = (text: string, at: number) => {
    if (text.startsWith(value.slice(0, at))) return at
    return text.endsWith(value.slice(at)) ? text.length - value.length + at : text.length
  }
  return () => {
    const now = field.value
    if (now === value || document.activeElement !== field) return
    field.setSelectionRange(placeIn(now, selectionStart!), placeIn(now, selectionEnd!))
  }
}

/** What comes after a button that stands there without use, else what comes first. */
function nextIn(box: Element, opener: Element | null): HTMLElement | undefined {
  const found = focusables(box)
  const isAfter = (element: Element) =>
    opener && box.contains(opener) && opener.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING
  return found.find(isAfter) ?? found[0]
}

function firstOf<B extends Element, T>(boxes: B[], find: (box: B) => T | undefined): T | undefined {
  for (const box of boxes) {
    const found = find(box)
    if (found) return found
  }
  return undefined
}

function likeness(element: Element): string {
  const data = Object.entries(element instanceof HTMLElement ? element.dataset : {}).sort()
  return JSON.stringify([element.id, [...element.classList].sort(), data])
}

function ancestors(element: Element | null): HTMLElement[] {
  const found: HTMLElement[] = []
  for (let at = element?.parentElement; at && at !== document.body; at = at.parentElement) found.push(at)
  return found
}
