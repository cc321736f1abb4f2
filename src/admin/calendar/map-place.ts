import { render } from 'lit-html'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { onDemand } from '../../shared/ui/layers/on-demand.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'

/**
 * Where the map view stands. It keeps its own element while other views are shown, because a map that is made anew
 * forgets what the person looked at.
 */
const place = document.createElement('div')

const map = onDemand(
  () => import('./map-view.ts'),
  // The place itself says it.
  () => undefined,
)

export function mapView(): HTMLElement {
  void draw(!place.isConnected)
  return place
}

const missing = () =>
  noticeBar({
    tone: 'warn',
    text: 'The map could not be opened. Check your connection and try again.',
    action: { label: 'Try again', onPress: busyClick(() => draw(true)) },
  })

let code: Awaited<ReturnType<typeof map>>

async function draw(opened: boolean): Promise<void> {
  // Only people ask for it again, not what changes meanwhile.
  if (opened) code ??= await map()
  if (opened && !code) render(missing(), place)
  if (!code) return
  if (opened) code.resetFailures()
  code.renderMapView(place)
}
