import { addDays, type Day } from '../src/shared/rules/time/days.ts'
import * as TovrenaTZ from '../src/shared/rules/time/tz.ts'
import { instantOf } from '../src/shared/rules/time/zones.ts'

/** The zone of the demo business; the browsers of the journeys are there too. */
export const ZONE = TovrenaTZ.DEFAULT

export const today = (): Day => TovrenaTZ.businessDay(ZONE)

/** The next Sunday on which the clocks change. */
export function nextClockChange(): Day {
  const midnight = (day: Day) => instantOf(day, 0, ZONE)!.getTime()
  let day = addDays(today(), 1)
  while (midnight(addDays(day, 1)) - midnight(day) === 24 * 3_600_000) day = addDays(day, 1)
  return day
}
