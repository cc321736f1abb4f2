import { deviceStore } from '../platform/device-store.ts'
import { listOf } from '../rules/values/stored.ts'

/** Which work this device holds, and of whom. The sign-in page asks too, where no business is open. */

/** Somebody's place in a business, where everybody has an id of their own. */
export interface Place {
  business: string
  employee: string | undefined
}

export interface KnownPlace extends Place {
  name: string
  email: string
}

interface Entry {
  url?: string
  isRefused?: boolean
}

/** Where a list of entries is kept. */
export const listKey = (list: string, { business, employee }: Place) => `tovrena.${list}.${business}.${employee}`

export const TO_SEND: Record<string, (entry: Entry) => boolean> = {
  unsent: () => true,
  inspections: ({ isRefused }) => !isRefused,
  'inspection-photos': ({ isRefused }) => !isRefused,
  // Those that are stored stay in the list with their address.
  photos: ({ url }) => !url,
}

export const holds = (place: Place, list: string, counts: (entry: Entry) => boolean = () => true) =>
  (listOf(deviceStore.getJson(listKey(list, place))) as Entry[]).some(counts)

export const holdsUnsent = (place: Place): boolean =>
  Object.entries(TO_SEND).some(([list, counts]) => holds(place, list, counts))

/** Money that the office has to record by hand, and may not know of. */
export const holdsRefused = (place: Place): boolean => holds(place, 'refused')

export const holdsWork = (place: Place): boolean => holdsUnsent(place) || holdsRefused(place)

const PLACES = 'tovrena.places'

const knownPlaces = () => listOf(deviceStore.getJson(PLACES)) as KnownPlace[]

export function rememberPlace(place: KnownPlace): void {
  deviceStore.setJson(PLACES, [...knownPlaces().filter(({ employee }) => employee !== place.employee), place])
}

/** The businesses for which this device still holds work of the person with this address. */
export const placesWithWorkOf = (email: string): KnownPlace[] =>
  knownPlaces().filter((place) => place.email?.toLowerCase() === email.toLowerCase() && holdsWork(place))

/** For people who can't enter a business any more: nothing sends their work by itself then. */
export function leftWorkText(places: KnownPlace[]): string {
  if (!places.length) return ''
  const names = places.map(({ name }) => name).join(' and ')
  return ` This phone holds work for ${names} that was not saved. Tell the office, above all about payments you took.`
}
