import type { Maps } from '../../shared/platform/maps.ts'
import { MAP_CENTER } from '../../shared/platform/settings.ts'
import type { Point } from '../../shared/rules/jobs/place.ts'

export interface Pin {
  point: Point
  number: number
  title: string
  /** The theme's colour variable of the pin. */
  tone: string
  onTap: () => void
}

const REGION_ZOOM = 10
const TOWN_ZOOM = 11
const STREET_ZOOM = 13

/** A map with numbered pins. It is made once, because a map that is made anew loses what the person looked at. */
export class PinMap {
  private readonly map: google.maps.Map
  private markers: google.maps.Marker[] = []
  private occasion = ''
  private settledFor = ''

  constructor(
    private readonly maps: Maps,
    element: HTMLElement,
  ) {
    const [lat = 0, lng = 0] = MAP_CENTER.split(',').map(Number)
    this.map = new maps.Map(element, {
      center: { lat, lng },
      zoom: REGION_ZOOM,
      disableDefaultUI: true,
      zoomControl: true,
      gestureHandling: 'greedy',
    })
    this.map.addListener('dragstart', () => this.settle())
  }

  /** Replaces the pins. The map moves to show them until it has settled for this occasion. */
  show(pins: readonly Pin[], occasion: string): void {
    this.occasion = occasion
    for (const marker of this.markers) marker.setMap(null)
    this.markers = pins.map((pin) => this.marker(pin))
    if (this.isSettled || pins.length === 0) return
    if (pins.length === 1) return this.look(pins[0]!.point, STREET_ZOOM)
    const box = new this.maps.LatLngBounds()
    for (const { point } of pins) box.extend(point)
    this.map.fitBounds(box)
  }

  /** Without any pin there is still the town to see. */
  showTown(point: Point): void {
    if (!this.isSettled) this.look(point, TOWN_ZOOM)
  }

  /** From here on the map stays where the person leaves it. */
  settle(): void {
    this.settledFor = this.occasion
  }

  private get isSettled(): boolean {
    return this.settledFor === this.occasion
  }

  private look(point: Point, zoom: number): void {
    this.map.setCenter(point)
    this.map.setZoom(zoom)
  }

  private marker({ point, number, title, tone, onTap }: Pin): google.maps.Marker {
    const theme = getComputedStyle(document.documentElement)
    const marker = new this.maps.Marker({
      map: this.map,
      position: point,
      title,
      label: { text: String(number), color: theme.getPropertyValue('--surface'), fontSize: '12px', fontWeight: '700' },
      icon: {
        path: this.maps.SymbolPath.CIRCLE,
        scale: 13,
        fillColor: theme.getPropertyValue(tone),
        fillOpacity: 1,
        strokeColor: '#fff',
        strokeWeight: 2,
      },
    })
    marker.addListener('click', onTap)
    return marker
  }
}
