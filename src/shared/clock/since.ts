import { deviceToday } from '../business/today.ts'
import { LONG_SHIFT_HOURS } from '../rules/pay/hours.ts'
import { datePlusDays, dayOfDate, shortDayLabel } from '../rules/time/days.ts'

const beganToday = (at: Date) => at >= deviceToday()

/** Until then people may still be at work since the evening. Decided in the database, too: `app.night_over`. */
const NIGHT_ENDS = 5

/**
 * Whether somebody probably forgot to clock out. They are asked sooner than their hours stop counting, which
 * src/shared/rules/pay/unconfirmed.ts decides.
 */
export function seemsForgotten(since: Date, now = new Date()): boolean {
  const hours = (now.getTime() - since.getTime()) / 3_600_000
  return dayOfDate(since) < dayOfDate(now) && (hours > LONG_SHIFT_HOURS || now.getHours() >= NIGHT_ENDS)
}

/** When something on the clock began, with its day unless that is today: a forgotten shift would pass for today's. */
export function sinceText(at: Date, time: string): string {
  if (beganToday(at)) return time
  const isYesterday = at >= datePlusDays(deviceToday(), -1)
  return `${isYesterday ? 'yesterday' : shortDayLabel(dayOfDate(at))}, ${time}`
}
