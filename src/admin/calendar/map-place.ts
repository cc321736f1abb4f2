import { onDemand } from '../../shared/ui/layers/on-demand.ts'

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

let code: Awaited<ReturnType<typeof map>>

async function draw(opened: boolean): Promise<void> {
  // Only whoever opens the map asks for it again.
  if (opened) code ??= await map()
  if (opened && !code) place.textContent = 'The map could not be opened. Check your connection and open it again.'
  if (!code) return
  if (opened) code.resetFailures()
  code.renderMapView(place)
}
