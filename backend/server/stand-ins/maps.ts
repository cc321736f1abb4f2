/*
 * Answers the geocoding, driving and address-suggestion calls of the local maps script without any
 * outside service. `maps` first takes the 'maps' switch, which can make the call fail, wait nine
 * seconds or find nothing, and then chooses by path. Geocoding and driving turn text into
 * coordinates through `find`; suggestions search the seed's addresses directly. Both compare text
 * in the form that `plain` gives it.
 */
import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { PLACES } from '../../seed/places.ts'
import type { Backend } from '../backend.ts'
import { type Answer, Failure } from '../http.ts'

interface Place {
  id: string
  address: string
  lat: number
  lng: number
}

const KNOWN: Place[] = Object.entries(PLACES).map(([id, place]) => ({ id, ...place }))

const EARTH_METRES = 6_371_000
const ROADS_ARE_LONGER = 1.3
/**
 * 30 miles an hour, about 13.4 metres a second.
 */
const METRES_PER_SECOND = (30 * 1609.344) / 3600

/**
 * Makes case and punctuation irrelevant: '12 Main St., Apt #4' becomes '12 main st apt 4'.
 */
function plain(text: string): string {
  return text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
}

type Spot = Pick<Place, 'lat' | 'lng'>

/** Any other address lies somewhere around the main shop, each always at the same spot. */
function somewhereNear(address: string): Spot {
  // The first two bytes of the hash, each 0 to 255, shift the spot by -0.128 to 0.127 degrees on
  // each axis.
  const [north = 0, east = 0] = createHash('sha256').update(address).digest()
  const { lat, lng } = PLACES.mainShop
  return { lat: lat + (north - 128) / 1000, lng: lng + (east - 128) / 1000 }
}

/** The place with this address, typed with or without its end. */
function find(text: string): Spot | undefined {
  const point = /^(-?[\d.]+),(-?[\d.]+)$/.exec(text)
  if (point) return { lat: Number(point[1]), lng: Number(point[2]) }
  const wanted = plain(text)
  if (wanted.length < 5) return undefined
  // Matches in both directions, so the typed text may stop early or carry more, such as a country,
  // after the known address.
  const known = KNOWN.find(({ address }) => wanted.startsWith(plain(address)) || plain(address).startsWith(wanted))
  // An unknown address needs a digit to count as one; other text is not found.
  return known ?? (/\d/.test(wanted) ? somewhereNear(wanted) : undefined)
}

function straightLine(from: Spot, to: Spot): number {
  const radians = (degrees: number) => (degrees * Math.PI) / 180
  const half = (a: number, b: number) => Math.sin(radians(b - a) / 2) ** 2
  // The haversine formula, which takes the earth as a sphere.
  const arc = half(from.lat, to.lat) + Math.cos(radians(from.lat)) * Math.cos(radians(to.lat)) * half(from.lng, to.lng)
  return 2 * EARTH_METRES * Math.asin(Math.sqrt(arc))
}

function drive(from: string, to: string): object {
  const [start, end] = [find(from), find(to)]
  if (!start || !end) return { status: 'NOT_FOUND' }
  // A straight line of 10,000 metres becomes 13,000: '8.1 mi', 969 seconds and '16 mins'.
  const metres = Math.round(straightLine(start, end) * ROADS_ARE_LONGER)
  return {
    status: 'OK',
    distance: { value: metres, text: `${(metres / 1609.344).toFixed(1)} mi` },
    duration: {
      value: Math.round(metres / METRES_PER_SECOND),
      text: `${Math.round(metres / METRES_PER_SECOND / 60)} mins`,
    },
  }
}

/** `/local/maps/…`: what the script `/local/maps.js` asks. It knows the addresses of the seed, and a spot for any other. */
export async function maps(backend: Backend, _req: IncomingMessage, path: string, url: URL): Promise<Answer> {
  const value = backend.switches.take('maps')
  if (value === 'down') throw new Failure(503, 'Service unavailable')
  if (value === 'slow') await wait(9_000)
  const asked = (name: string) => url.searchParams.get(name) ?? ''
  if (path === 'geocode') {
    const place = value === 'none' ? undefined : find(asked('address'))
    return { status: 200, body: place ? [{ lat: place.lat, lng: place.lng }] : [] }
  }
  if (path === 'drive') {
    return { status: 200, body: value === 'none' ? { status: 'ZERO_RESULTS' } : drive(asked('from'), asked('to')) }
  }
  if (path === 'places') {
    const typed = plain(asked('typed'))
    // Empty text is ruled out first, since every address includes it.
    const found = typed && value !== 'none' ? KNOWN.filter(({ address }) => plain(address).includes(typed)) : []
    return { status: 200, body: found.slice(0, 5) }
  }
  throw new Failure(404, 'There is no such call.')
}
