/** Keyboard focus inside dialogs, sheets and drawers. */

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled, [type="hidden"]), select:not(:disabled), ' +
  'textarea:not(:disabled), [tabindex]:not([tabindex="-1"])'

/** What is folded away has a place on the page all the same. */
const OUT_OF_REACH = '[hidden], [inert], details:not([open]) > :not(summary)'

/** What the Tab key can reach inside the box, in document order. */
export function focusables(box: Element): HTMLElement[] {
  return [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && !element.closest(OUT_OF_REACH) && element.getClientRects().length > 0,
  )
}

/** Keeps Tab inside the box. Handles the event only where the browser would leave it. */
export function cycleTab(event: KeyboardEvent, box: HTMLElement): void {
  const candidates = focusables(box)
  const first = candidates[0]
  const last = candidates.at(-1)
  const active = document.activeElement
  let next: HTMLElement | undefined
  if (!first || !last) next = box
  else if (!box.contains(active)) next = first
  else if (event.shiftKey && (active === first || isBefore(active, first))) next = last
  else if (!event.shiftKey && active === last) next = first
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** Whether Tab, as it was pressed, would land on something inside the box. */
export function hasStopAhead(event: KeyboardEvent, box: Element): boolean {
  const active = document.activeElement
  const last = event.shiftKey ? focusables(box)[0] : focusables(box).at(-1)
  return box.contains(active) && last !== undefined && active !== last
}

/** Arrow keys, Home and End in a row of buttons. Answers the button that has the focus now; a choice out of several clicks it. */
export function moveAlong(event: KeyboardEvent): HTMLElement | undefined {
  const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key]
  const end = { Home: 0, End: -1 }[event.key]
  if (step === undefined && end === undefined) return undefined
  event.preventDefault()
  const buttons = [...(event.currentTarget as Element).querySelectorAll<HTMLElement>('button:enabled')]
  const at = buttons.indexOf(document.activeElement as HTMLElement)
  const next = buttons.at(end ?? (at + step!) % buttons.length)
  next?.focus()
  return next
}

/** A sheet's heading, or the sheet itself, may hold the focus without being a stop of the Tab key. */
function isBefore(element: Element | null, first: HTMLElement): boolean {
  return Boolean(element && element.compareDocumentPosition(first) & Node.DOCUMENT_POSITION_FOLLOWING)
}

/** Goes on at what the Tab key passes, such as the heading of what has just opened: readers begin there. */
export function goOnAt(element: HTMLElement | null): void {
  if (!element) return
  if (element.tabIndex < 0) element.tabIndex = -1
  element.focus({ preventScroll: true })
}

/** For what the next drawing brings: a new field, or what follows a button that goes with its surroundings. */
export function focusNext(selector: string): void {
  setTimeout(() => document.querySelector<HTMLElement>(selector)?.focus())
}
