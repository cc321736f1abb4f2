/**
 * The moment in which a page is closed, left or put into the background. A closing page runs nothing later: whatever has
 * to go out yet must not wait for anybody.
 */
let leaving = false
export const isLeaving = () => leaving

function note(event: Event): void {
  if (event.type !== 'pagehide' && !document.hidden) return
  leaving = true
  setTimeout(() => {
    leaving = false
  })
}

// Before all others hear of it. Tests call the back end without a page.
for (const event of ['visibilitychange', 'pagehide']) globalThis.addEventListener?.(event, note, true)
