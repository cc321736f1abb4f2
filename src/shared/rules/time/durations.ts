import { num } from '../values/cents.ts'
import { counted } from '../values/text.ts'
import { minutesOf } from './clock.ts'

/** How a length of time reads, and when it is over. How long a job takes: `jobMinutes` in src/shared/business/job-view.ts. */

export function formatDuration(minutes: unknown): string {
  const whole = Math.round(num(minutes))
  if (whole <= 0) return ''
  const h = Math.floor(whole / 60)
  const m = whole % 60
  if (!h) return `${m} min`
  if (m) return `${h} h ${m} min`
  return counted(h, 'hour')
}

/** Counted on the wall clock, so a clock change on the way does not shift the end. */
export function endTime(day: Date | null | undefined, label: string | null | undefined, minutes: unknown): Date | null {
  const start = minutesOf(label)
  const length = num(minutes)
  if (start === null || length <= 0 || !(day instanceof Date) || Number.isNaN(day.getTime())) return null
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, start + length)
}
