import { isNative } from '../../shared/platform/native.ts'
import { topLayer } from '../../shared/ui/layers.ts'
import { activeView, switchView, type ViewName } from './views.ts'

/**
 * The browser's Back and Forward move between the views, a reload stays on its view, and Back closes what lies over the
 * page before it leaves anything.
 */
interface Place {
  view: ViewName
  /** The entry below the first view: who comes back to it wants to leave the console. */
  floor?: boolean
}

const place = () => history.state as Place | null
const enter = (view: ViewName) => history.pushState({ view } satisfies Place, '')

/** The view that the person was on before a reload, or before they left the console and came back. */
export function viewBefore(): ViewName | undefined {
  const [arrival] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return arrival?.type === 'navigate' ? undefined : place()?.view
}

export function rememberView(view: ViewName): void {
  if (!place()?.view) history.replaceState({ view, floor: !isNative } satisfies Place, '')
  else if (place()?.view !== view) enter(view)
}

// Browsers skip entries that a page adds before anybody has used it.
document.addEventListener('click', () => place()?.floor && enter(activeView()), true)

window.addEventListener('popstate', () => {
  const to = place()
  // An address that names a job.
  if (!to?.view) return
  const layer = topLayer()
  if (layer) {
    enter(activeView())
    layer.onEscape()
  } else if (to.floor) history.back()
  else void switchView(to.view)
})
