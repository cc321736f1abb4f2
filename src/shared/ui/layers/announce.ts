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

function makeRegion(): HTMLElement {
  const element = document.createElement('div')
  element.className = 'sr-only'
  element.role = 'status'
  document.body.append(element)
  return element
}
