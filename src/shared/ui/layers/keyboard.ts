/**
 * Tells an element how much of the page the on-screen keyboard covers (`--es-kb`) and how much is left (`--es-vh`):
 * the page itself does not get smaller for it.
 */
export function measureKeyboard(element: HTMLElement): void {
  const view = window.visualViewport
  const covered = view ? Math.max(0, window.innerHeight - view.height - view.offsetTop) : 0
  element.style.setProperty('--es-kb', `${Math.round(covered)}px`)
  element.style.setProperty('--es-vh', `${Math.round(view?.height ?? window.innerHeight)}px`)
}

/** Calls back whenever the keyboard comes, goes or moves. Returns the function that ends it. */
export function onKeyboard(moved: () => void): () => void {
  const stop = new AbortController()
  const { signal } = stop
  window.addEventListener('resize', moved, { signal })
  window.visualViewport?.addEventListener('resize', moved, { signal })
  window.visualViewport?.addEventListener('scroll', moved, { signal })
  return () => stop.abort()
}
