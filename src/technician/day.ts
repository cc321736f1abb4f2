import { deviceToday } from '../shared/business/today.ts'
import { datePlusDays, dayOfDate } from '../shared/rules/time/days.ts'

export { deviceToday }

/** Which of their jobs in these days a person sees: `isShownJob` in load.ts. */
export const DAYS_AHEAD = 7

/** The days whose jobs and events are here, both ends included. They move on at the device's midnight; jobs of the night stay. */
export const lastDay = () => datePlusDays(deviceToday(), DAYS_AHEAD)
export const dayWindow = () => ({ first: dayOfDate(deviceToday()), last: dayOfDate(lastDay()) })

export function greetingForNow(hour = new Date().getHours()): string {
  if (hour < 12) return 'Good morning'
  return hour < 18 ? 'Good afternoon' : 'Good evening'
}
