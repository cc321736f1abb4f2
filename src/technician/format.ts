import { labelOf } from '../shared/rules/time/clock.ts'
import { MONTHS, WEEKDAYS } from '../shared/rules/time/days.ts'
import { round2 } from '../shared/rules/values/cents.ts'

/** How this app writes amounts, days and times, whatever formats the business chose for the console. */

/** "$1234.50", "$-30.00" */
export const formatCurrency = (amount: number) => `$${round2(amount).toFixed(2)}`

/** "Jan 5" */
export const formatShortDate = (date: Date) => `${MONTHS[date.getMonth()]!.slice(0, 3)} ${date.getDate()}`

/** "Monday, January 5" */
export const formatLongDate = (date: Date) => `${WEEKDAYS[date.getDay()]}, ${MONTHS[date.getMonth()]} ${date.getDate()}`

/** "8:05 AM" */
export const formatTime = (date: Date) => labelOf(date.getHours() * 60 + date.getMinutes())

/** "2 h 35 min" */
export function hoursLabel(ms: number): string {
  const minutes = Math.max(0, Math.round(ms / 60_000))
  const hours = Math.floor(minutes / 60)
  return hours ? `${hours} h ${minutes % 60} min` : `${minutes} min`
}
