import { entriesOf, onListsRead, openLists, whereIs } from '../platform/device-lists.ts'
import { deviceStore } from '../platform/device-store.ts'
import { listOf } from '../rules/values/stored.ts'
import { takeFormerLists } from './former-lists.ts'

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
  id: string
  url?: string
  isRefused?: boolean
}

/** Where a list of entries is kept. */
export const listKey = (list: string, { business, employee }: Place) => `tovrena.${list}.${business}.${employee}`

const TO_SEND: Record<string, (entry: Entry) => boolean> = {
  unsent: () => true,
  inspections: ({ isRefused }) => !isRefused,
  'inspection-photos': ({ isRefused }) => !isRefused,
  // Those that are stored stay in the list with their address.
  photos: ({ url, isRefused }) => !url && !isRefused,
}

let reading: Promise<void> | undefined

/** To be waited for before anybody asks what this device holds. */
export function workIsKnown(): Promise<void> {
  if (reading) return reading
  onListsRead((isFirst) => isFirst && takeFormerLists())
  reading = openLists()
  return reading
}

const entries = (place: Place, list: string) => entriesOf(listKey(list, place)) as Entry[]

const holds = (place: Place, list: string, counts: (entry: Entry) => boolean = () => true) =>
  entries(place, list).some(counts)

export const holdsUnsent = (place: Place): boolean =>
  Object.entries(TO_SEND).some(([list, counts]) => holds(place, list, counts))

/** Whether some of it lives in the page alone. */
export const losesWithPage = (place: Place): boolean =>
  Object.entries<(entry: Entry) => boolean>({ ...TO_SEND, refused: () => true }).some(([list, counts]) =>
    holds(place, list, (entry) => counts(entry) && whereIs(listKey(list, place), entry.id) === 'in page'),
  )

export const photosToSend = (place: Place): number =>
  ['photos', 'inspection-photos'].flatMap((list) => entries(place, list).filter(TO_SEND[list]!)).length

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
