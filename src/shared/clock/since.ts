import { today } from '../business/today.ts'
import { datePlusDays, dayOfDate, shortDayLabel } from '../rules/time/days.ts'

export const beganToday = (at: Date) => at >= today()

/** When something on the clock began, with its day unless that is today: a forgotten shift would pass for today's. */
export function sinceText(at: Date, time: string): string {
  if (beganToday(at)) return time
  const isYesterday = at >= datePlusDays(today(), -1)
  return `${isYesterday ? 'yesterday' : shortDayLabel(dayOfDate(at))}, ${time}`
}
