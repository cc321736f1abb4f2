/*
 * Turns a job's planned drop-off into a short label.
 */
import { scheduled } from '../../shared/rules/jobs/dropoff.ts'
import { dateOfDay } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { formatShortDate } from '../format.ts'

/** When the customer brings the vehicle; nothing for jobs in the field. */
export function dropoffText(job: Parameters<typeof scheduled>[0], today = TovrenaTZ.businessDay()): string {
  const planned = scheduled(job)
  if (!planned) return ''
  const { date, time, own } = planned
  if (!own) return 'Same as start'
  // On the day itself the date is left out: "8:15 AM", or "Today" when no time is planned.
  if (date === today) return time ?? 'Today'
  return [formatShortDate(dateOfDay(date)!), time].filter(Boolean).join(', ')
}
