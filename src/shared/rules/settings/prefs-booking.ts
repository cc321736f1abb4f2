import { labelOf } from '../time/clock.ts'
import { WEEKDAYS } from '../time/days.ts'

/** What customers may book online. A request for another time is refused where it arrives: backend/server/customers/offered-times.ts. */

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

const MOST_VANS = 20

/** How many jobs at the customer's place start at once: at least one, or nobody could book. */
export const typedVans = (typed: string) => Math.min(MOST_VANS, Math.max(1, typedWhole(typed)))

/** Nobody finds out that "4 vans" was stored as one. */
export const isNumeric = (typed: string) => Number.isFinite(Number(typed))

/** A whole number as typed, without its fraction; 0 for an empty field. */
export const typedWhole = (typed: string) => Math.trunc(Number(typed)) || 0

export interface Limit {
  least: number
  most: number
  /** What an empty field means. */
  empty: number | null
}

export const JOBS_AT_ONCE: Limit = { least: 1, most: 50, empty: null }
export const DAYS_AHEAD: Limit = { least: 0, most: 60, empty: 0 }

/** NaN for what breaks the limit. */
export function typedLimit(typed: string, { least, most, empty }: Limit): number | null {
  const text = typed.trim()
  if (!text) return empty
  const value = Number(text)
  return Number.isInteger(value) && value >= least && value <= most ? value : Number.NaN
}
