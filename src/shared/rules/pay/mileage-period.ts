import { addDays, type Day } from '../time/days.ts'

/** The periods for which a company looks at its mileage. */
export const MILEAGE_PERIODS = {
  'this-month': 'This month',
  'last-month': 'Last month',
  'this-year': 'This year',
  'last-year': 'Last year',
} as const

export type MileagePeriod = keyof typeof MILEAGE_PERIODS

export function mileagePeriod(period: MileagePeriod, today: Day): { from: Day; to: Day } {
  const year = Number(today.slice(0, 4)) - (period === 'last-year' ? 1 : 0)
  if (period === 'this-year' || period === 'last-year') return { from: `${year}-01-01`, to: `${year}-12-31` }
  const thisMonth = firstOfMonth(today)
  const from = period === 'this-month' ? thisMonth : firstOfMonth(addDays(thisMonth, -1))
  // 31 days on, every month has turned into the next one.
  return { from, to: addDays(firstOfMonth(addDays(from, 31)), -1) }
}

const firstOfMonth = (day: Day): Day => `${day.slice(0, 7)}-01`
