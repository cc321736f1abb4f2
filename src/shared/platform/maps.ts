import type { Point } from '../rules/jobs/place.ts'
import { MAPS_KEY, MAPS_URL } from './settings.ts'
import { within } from './within.ts'

/**
 * The maps service. It may be missing, refuse its key or never answer, and nothing may wait for it: every question
 * here is answered within eight seconds, with null when there is no answer.
 */
export type Maps = typeof google.maps

export interface DrivenWay {
  /** Whole minutes; 0 for less than half of one. */
  minutes: number
  /** With one decimal; null when the service tells only the time. */
  miles: number | null
}

const LIMIT_MS = 8_000
const METRES_PER_MILE = 1609.344
const NO_SUCH_PLACE = ['ZERO_RESULTS', 'INVALID_REQUEST']

const CALLBACK = 'initGoogleMaps'
const hooks = globalThis as unknown as Record<string, () => void>

let script: Promise<Maps> | null = null
let refused = false

/** The service itself, for screens that draw a map or complete addresses. */
export const loadMaps = () => within(LIMIT_MS, ready)

export const mapsAvailable = async () => (await loadMaps()) !== null

/** Where an address is; `unknown` when the service has no such place. */
export function geocode(address: string): Promise<Point | 'unknown' | null> {
  return within(LIMIT_MS, async () => {
    const { Geocoder } = await ready()
    try {
      const { results } = await new Geocoder().geocode({ address })
      return results[0]?.geometry.location.toJSON() ?? 'unknown'
    } catch (error) {
      if (NO_SUCH_PLACE.includes((error as { code?: string }).code ?? '')) return 'unknown'
      throw error
    }
  })
}

/** The drive by car between two places, each given as a point or as an address. */
export function drive(from: Point | string, to: Point | string): Promise<DrivenWay | null> {
  return within(LIMIT_MS, async () => {
    const { DistanceMatrixService, TravelMode } = await ready()
    const { rows } = await new DistanceMatrixService().getDistanceMatrix({
      origins: [from],
      destinations: [to],
      travelMode: TravelMode.DRIVING,
    })
    const way = rows[0]?.elements[0]
    if (way?.status !== 'OK' || !way.duration) return null
    return {
      minutes: Math.round(way.duration.value / 60),
      miles: way.distance ? Math.round((way.distance.value / METRES_PER_MILE) * 10) / 10 : null,
    }
  })
}

function ready(): Promise<Maps> {
  if (refused || !MAPS_URL) return Promise.reject(new Error('There is no maps service.'))
  script ??= load().catch((error) => {
    // The connection may be back at the next use.
    script = null
    throw error
  })
  return script
}

function load(): Promise<Maps> {
  return new Promise((resolve, reject) => {
    const element = document.createElement('script')
    const query = { key: MAPS_KEY, libraries: 'places', loading: 'async', callback: CALLBACK }
    element.src = `${MAPS_URL}?${new URLSearchParams(query)}`
    hooks[CALLBACK] = () => resolve(google.maps)
    // The service calls this name when it does not take the key; its maps then show nothing but an error.
    hooks.gm_authFailure = () => {
      refused = true
      document.dispatchEvent(new Event('tovrena:maps-refused'))
    }
    element.onerror = () => {
      element.remove()
      reject(new Error('The maps service could not be reached.'))
    }
    document.head.append(element)
  })
}
