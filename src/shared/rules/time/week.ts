import { datePlusDays } from './days.ts'

/**
 * The business's week, which starts on Monday unless it chose Sunday. Timesheets and pay always start on Monday:
 * src/shared/rules/pay/hours.ts.
 */

export type WeekStart = 'sun' | 'mon'

/** The column, 0 to 6, that a date's weekday has in the week. */
export function weekdayOffset(date: Date, weekStart: string): number {
  return weekStart === 'sun' ? date.getDay() : (date.getDay() + 6) % 7
}

export function weekStartDate(date: Date, weekStart: string): Date {
  return datePlusDays(date, -weekdayOffset(date, weekStart))
}

/** Weekday numbers (0 is Sunday) in display order. */
export function weekOrder(weekStart: string): number[] {
  return weekStart === 'sun' ? [0, 1, 2, 3, 4, 5, 6] : [1, 2, 3, 4, 5, 6, 0]
}
