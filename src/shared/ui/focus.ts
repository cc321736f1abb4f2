/** Keyboard focus inside dialogs, sheets and drawers. */

const FOCUSABLE =
  'a[href], button:not(:disabled), input:not(:disabled, [type="hidden"]), select:not(:disabled), ' +
  'textarea:not(:disabled), [tabindex]:not([tabindex="-1"])'

/** What the Tab key can reach inside the box, in document order. */
export function focusables(box: Element): HTMLElement[] {
  return [...box.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => element.tabIndex >= 0 && element.getClientRects().length > 0 && !element.closest('[hidden], [inert]'),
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
  else if (event.shiftKey && (active === first || active === box)) next = last
  else if (!event.shiftKey && active === last) next = first
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** Whether an element can take the focus back: still on the page and visible. */
export function isReachable(element: Element | null | undefined): element is HTMLElement {
  return element instanceof HTMLElement && element.isConnected && element.getClientRects().length > 0
}
