/**
 * Where the map view stands. It keeps its own element while other views are shown, because a map that is made anew
 * forgets what the person looked at. Its code loads when it is first opened.
 */
const place = document.createElement('div')

export function mapView(): HTMLElement {
  void draw(!place.isConnected)
  return place
}

async function draw(opened: boolean): Promise<void> {
  try {
    const { renderMapView, resetFailures } = await import('./map-view.ts')
    if (opened) resetFailures()
    renderMapView(place)
  } catch (error) {
    console.error('[calendar-map] not loaded', error)
    place.textContent = 'The map could not be opened. Check your connection and open it again.'
  }
}
