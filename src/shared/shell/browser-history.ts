import { isNative } from '../platform/native.ts'
import { topLayer } from '../ui/layers/layers.ts'
import type { Views } from './views.ts'

interface Place<Name> {
  view: Name
  /** The entry below the first view: who comes back to it wants to leave the app. */
  floor?: boolean
}

/**
 * The browser's Back and Forward move between the views, a reload stays on its view, and Back closes what lies over the
 * page before it leaves anything.
 */
export function browserHistory<Name extends string>({ active, open }: Pick<Views<Name>, 'active' | 'open'>) {
  const place = () => history.state as Place<Name> | null
  const enter = (view: Name) => history.pushState({ view } satisfies Place<Name>, '')

  // Browsers skip entries that a page adds before anybody has used it.
  document.addEventListener('click', () => place()?.floor && enter(active()), true)

  window.addEventListener('popstate', () => {
    const to = place()
    // An address that names a job.
    if (!to?.view) return
    const layer = topLayer()
    if (layer) {
      enter(active())
      layer.onEscape()
    } else if (to.floor) history.back()
    // Who was asked and stays is still on their view.
    else void open(to.view).then(() => place()?.view !== active() && enter(active()))
  })

  return {
    /** The view that the person was on before a reload, or before they left the app and came back. */
    viewBefore(): Name | undefined {
      const [arrival] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
      return arrival?.type === 'navigate' ? undefined : place()?.view
    },

    rememberView(view: Name): void {
      if (!place()?.view) history.replaceState({ view, floor: !isNative } satisfies Place<Name>, '')
      else if (place()?.view !== view) enter(view)
    },
  }
}
