import { labelOf } from '../time/clock.ts'
import { WEEKDAYS } from '../time/days.ts'
import type { WholeLimits } from '../values/limits.ts'

/**
 * What customers may book online; what the page asks them: prefs-forms.ts. A request for another time is refused where it
 * arrives: backend/server/customers/offered-times.ts.
 */

export const BOOKING_DAYS: readonly string[] = WEEKDAYS.map((day) => day.slice(0, 3))
/** On the hour from 8:00 AM to 6:00 PM. */
export const BOOKING_SLOTS: readonly string[] = Array.from({ length: 11 }, (_, at) => labelOf((8 + at) * 60))

/** A business that never chose its days takes bookings on all but Sundays. */
export const offeredDays = (stored: unknown) =>
  BOOKING_DAYS.filter((day) => (Array.isArray(stored) ? stored.includes(day) : day !== 'Sun'))

export const offeredSlots = (stored: unknown) =>
  BOOKING_SLOTS.filter((slot) => Array.isArray(stored) && stored.includes(slot))

/** Without a day or an hour to choose nobody books, however open the page is. */
export const offersTimes = (days: unknown, slots: unknown) => offeredDays(days).length * offeredSlots(slots).length > 0

/** How many jobs at the customer's place start at once: at least one, or nobody could book. */
export const VANS: WholeLimits = { least: 1, most: 20 }
export const JOBS_AT_ONCE: WholeLimits = {
  least: 1,
  most: 50,
  empty: null,
  problem: 'Enter a whole number from 1 to 50, or leave it empty for no limit.',
}
export const DAYS_AHEAD: WholeLimits = { least: 0, most: 60, empty: 0, unit: 'days' }
/** Up to a year. */
export const CANCEL_HOURS: WholeLimits = { least: 0, most: 8760, empty: 0, unit: 'hours' }
