import { filesGoWithPage } from '../platform/device-files.ts'
import { deviceStore } from '../platform/device-store.ts'
import { listOf } from '../rules/values/stored.ts'
import { BUSINESS_ID } from './backend.ts'
import { myEmployee } from './person.ts'

/**
 * Work that stays on this device until the office has it. The Team app keeps and sends it. Whoever leads people elsewhere
 * asks here first: they change roles and businesses while it waits.
 */

/** Somebody's place in a business, where everybody has an id of their own. */
export interface Place {
  business: string
  employee: string | undefined
}

interface KnownPlace extends Place {
  name: string
  email: string
}

interface Entry {
  url?: string
  isRefused?: boolean
}

export const myPlace = (): Place => ({ business: BUSINESS_ID, employee: myEmployee()?.id })

/** Where a list of entries is kept. */
export const listKey = (list: string, { business, employee }: Place) => `tovrena.${list}.${business}.${employee}`

const TO_SEND: Record<string, (entry: Entry) => boolean> = {
  unsent: () => true,
  inspections: ({ isRefused }) => !isRefused,
  'inspection-photos': ({ isRefused }) => !isRefused,
  // Those that are stored stay in the list with their address.
  photos: ({ url }) => !url,
}

const holds = (place: Place, list: string, counts: (entry: Entry) => boolean = () => true) =>
  (listOf(deviceStore.getJson(listKey(list, place))) as Entry[]).some(counts)

export const holdsUnsent = (place: Place): boolean =>
  Object.entries(TO_SEND).some(([list, counts]) => holds(place, list, counts))

/** Money that the office has to record by hand, and may not know of. */
export const holdsRefused = (place: Place): boolean => holds(place, 'refused')

export const holdsWork = (place: Place): boolean => holdsUnsent(place) || holdsRefused(place)

/** Whether some of the work here lives in the page alone, because the browser's storage is full or blocked. */
export function goesWithPage(): boolean {
  const place = myPlace()
  const lists = Object.entries({ ...TO_SEND, refused: () => true })
  return (
    filesGoWithPage() ||
    lists.some(([list, counts]) => deviceStore.goesWithPage(listKey(list, place)) && holds(place, list, counts))
  )
}

const PLACES = 'tovrena.places'

const placesHere = () => listOf(deviceStore.getJson(PLACES)) as KnownPlace[]

/** To be called where work may come to be kept: the other businesses' pages can't know these ids. */
export function rememberMyPlace(businessName: string | null | undefined): void {
  const place = myPlace()
  const name = businessName || place.business
  const others = placesHere().filter(({ employee }) => employee !== place.employee)
  deviceStore.setJson(PLACES, [...others, { ...place, name, email: myEmployee()?.email }])
}

/** The businesses for which this device still holds work of the signed-in person. */
export function placesWithWork(): KnownPlace[] {
  const email = myEmployee()?.email.toLowerCase()
  return placesHere().filter((place) => place.email?.toLowerCase() === email && holdsWork(place))
}
