let region: HTMLElement | null = null

/** Tells people who use a screen reader about a change that others see. */
export function announce(text: string): void {
  region ??= makeRegion()
  region.textContent = ''
  // Readers skip a text that stands there already, and miss one that comes together with its region.
  setTimeout(() => {
    region!.textContent = text
  }, 60)
}

/**
 * For `ref` on what stands in place of a list that nothing is left of. A status role of its own would not help: readers
 * miss a status that comes together with its text.
 */
export function announceNothingFound(note?: Element): void {
  // Where two of them are on the page, `ref` calls this for both at every redraw.
  if (note && told.has(note)) return
  if (note) told.add(note)
  queueMicrotask(() => {
    // Views that nobody has opened yet are drawn too.
    if (note && !note.closest('[hidden]')) {
      said = note
      announce(note.textContent!.trim())
    } else if (said && !said.isConnected) {
      said = undefined
      announce('')
    }
  })
}

const told = new WeakSet<Element>()
let said: Element | undefined

function makeRegion(): HTMLElement {
  const element = document.createElement('div')
  element.className = 'sr-only'
  element.role = 'status'
  document.body.append(element)
  return element
}
