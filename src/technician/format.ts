import type { JobRecord } from '../shared/business/records/job.ts'
import { startText } from '../shared/rules/jobs/job-words.ts'
import { labelOf } from '../shared/rules/time/clock.ts'
import { MONTHS, WEEKDAYS } from '../shared/rules/time/days.ts'
import { usd } from '../shared/rules/values/usd.ts'

/** How this app writes amounts, days and times, whatever formats the business chose for the console. */

/** "$1,234.50", "-$30.00" */
export const formatCurrency: (amount: number) => string = usd

/** "Jan 5" */
export const formatShortDate = (date: Date) => `${MONTHS[date.getMonth()]!.slice(0, 3)} ${date.getDate()}`

/** "Monday, January 5" */
export const formatLongDate = (date: Date) => `${WEEKDAYS[date.getDay()]}, ${MONTHS[date.getMonth()]} ${date.getDate()}`

/** "8:05 AM" */
export const formatTime = (date: Date) => labelOf(date.getHours() * 60 + date.getMinutes())

/** "8:05 AM", or "All day" for a job without a time. */
export const startLabel = (job: JobRecord) => startText(job, (time) => time)

/** "2 h 35 min" */
export function hoursLabel(ms: number): string {
  const minutes = Math.max(0, Math.round(ms / 60_000))
  const hours = Math.floor(minutes / 60)
  return hours ? `${hours} h ${minutes % 60} min` : `${minutes} min`
}
