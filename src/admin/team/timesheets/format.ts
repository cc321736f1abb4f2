import { html } from 'lit-html'
import { fieldTime, labelOf } from '../../../shared/rules/time/clock.ts'
import { type Day, shortDayLabel } from '../../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { instantOf } from '../../../shared/rules/time/zones.ts'

/**
 * Days, times and hours of timesheets. They are the business's, wherever the console is open, and always written in one
 * way, as people compare them with reported pay.
 */

/** "8:05 AM" */
export function clock(instant: string | null | undefined): string {
  return instant ? labelOf(TovrenaTZ.now(null, Date.parse(instant)).minutes) : '—'
}

/** "Nov 25, 8:05 AM" */
export function stamp(instant: string): string {
  const day = shortDayLabel(TovrenaTZ.businessDay(null, Date.parse(instant)))
  return `${day.slice(day.indexOf(' ') + 1)}, ${clock(instant)}`
}

/** "Mon, Nov 24 – Sun, Nov 30" */
export const weekLabel = ({ start, end }: { start: Day; end: Day }) => `${shortDayLabel(start)} – ${shortDayLabel(end)}`

/** What a time field holds: "17:05". */
export function timeField(instant: string | null | undefined): string {
  return instant ? fieldTime(TovrenaTZ.now(null, Date.parse(instant)).minutes) : ''
}

/** The instant at which the business's clock shows what date and time field hold. */
export function toIso(day: Day, time: string): string {
  const [hours, minutes] = time.split(':').map(Number)
  const at = instantOf(day, Number(hours) * 60 + Number(minutes), TovrenaTZ.current())
  if (!at) throw new Error('Enter the date and the time.')
  return at.toISOString()
}

/** "Revenue $150.00 · Tip $12.50" */
export const joined = (parts: readonly unknown[]) => parts.map((part, i) => (i ? html` · ${part}` : part))
