import { isReachable, rememberOpener } from '../../layers/opener.ts'
import { confirmDiscard, isAsking } from './confirm.ts'
import { snapshot } from './snapshot.ts'
import { enter } from './stack.ts'

export interface AdoptedSheet {
  /** Closes the dialog, but asks first when something in it was changed. */
  requestClose(reason?: string): Promise<void>
  /** What stands in the dialog now counts as unchanged. */
  markClean(): void
}

/** Gives a dialog that the page itself shows and hides the keys, focus and discard question of a sheet. */
export function adopt(overlay: HTMLElement, options: { close: (reason: string) => void }): AdoptedSheet {
  const panel = overlay.querySelector<HTMLElement>('.modal-box') ?? overlay
  let lastOutside: Element | null = null
  let unchanged = ''
  let leave: (() => void) | null = null
  let returnFocus: () => void = () => undefined

  const isDirty = () => snapshot(panel) !== unchanged
  const handle: AdoptedSheet = {
    async requestClose(reason = 'api') {
      if (overlay.hidden || isAsking()) return
      if (!isDirty() || (await confirmDiscard())) options.close(reason)
    },
    markClean() {
      unchanged = snapshot(panel)
    },
  }

  const follow = () => {
    if (!overlay.hidden && !leave) {
      const focused = overlay.contains(document.activeElement) ? null : document.activeElement
      returnFocus = rememberOpener(isReachable(lastOutside) ? lastOutside : focused)
      handle.markClean()
      leave = enter({ root: overlay, el: panel, requestClose: handle.requestClose, isDirty })
    } else if (overlay.hidden && leave) {
      leave()
      leave = null
      const active = document.activeElement
      if (!active || active === document.body || overlay.contains(active)) returnFocus()
    }
  }

  document.addEventListener('focusin', (event) => {
    if (event.target instanceof Element && !overlay.contains(event.target)) lastOutside = event.target
  })
  new MutationObserver(follow).observe(overlay, { attributeFilter: ['hidden'] })
  follow()
  return handle
}
