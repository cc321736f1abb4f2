import { filesGoWithPage } from '../platform/device-files.ts'
import { BUSINESS_ID } from './backend.ts'
import { myEmployee } from './person.ts'
import { type KnownPlace, losesWithPage, type Place, placesWithWorkOf, rememberPlace } from './work-places.ts'

/**
 * Work that stays on this device until the office has it. The Team app keeps and sends it. Whoever leads people elsewhere
 * asks here first: they change roles and businesses while it waits.
 */

export const myPlace = (): Place => ({ business: BUSINESS_ID, employee: myEmployee()?.id })

/** Whether some of the work here lives in the page alone, because the browser's storage is full or blocked. */
export const goesWithPage = (): boolean => filesGoWithPage() || losesWithPage(myPlace())

/** To be called where work may come to be kept: the other businesses' pages can't know these ids. */
export function rememberMyPlace(businessName: string | null | undefined): void {
  const place = myPlace()
  rememberPlace({ ...place, name: businessName || place.business, email: myEmployee()?.email ?? '' })
}

/** The businesses for which this device still holds work of the signed-in person. */
export const placesWithWork = (): KnownPlace[] => placesWithWorkOf(myEmployee()?.email ?? '')
