import { dateOfDay } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'

/** Local midnight of the device's day. Asked anew every time, because a console stays open for days. */
export function deviceToday(): Date {
  const now = new Date()
  return new Date(now.getFullYear(), now.getMonth(), now.getDate())
}

/** The same of the day on the business's clock, now or at another moment. */
export const businessToday = (at?: Date): Date => dateOfDay(TovrenaTZ.businessDay(null, at))!

const LOOK_MS = 1000

const listeners: ((before: Date) => void)[] = []
let day = deviceToday()
let looked = Date.now()

/**
 * Calls with the day that was today when another one has begun, on the device or on the business's clock. A page that
 * nobody sees hears of it when the person comes back, and so does one whose device slept through midnight.
 */
export function whenDayBegins(tell: (before: Date) => void): void {
  if (!listeners.length) {
    setInterval(look, LOOK_MS)
    document.addEventListener('visibilitychange', look)
  }
  listeners.push(tell)
}

function look(): void {
  if (document.hidden) return
  const [before, last] = [day, looked]
  day = deviceToday()
  looked = Date.now()
  const isSame =
    day.getTime() === before.getTime() && TovrenaTZ.businessDay(null, last) === TovrenaTZ.businessDay(null, looked)
  if (!isSame) for (const tell of listeners) tell(before)
}
