import { pad2 } from './clock.ts'

/**
 * Days travel as `YYYY-MM-DD` and are compared as text. Arithmetic runs on noon UTC, where no
 * clock change can move a date.
 */
export type Day = string

export const WEEKDAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'] as const
export const MONTHS = [
  'January',
  'February',
  'March',
  'April',
  'May',
  'June',
  'July',
  'August',
  'September',
  'October',
  'November',
  'December',
] as const

const DAY_MS = 86_400_000
const noonUtc = (day: Day) => new Date(`${day.slice(0, 10)}T12:00:00Z`)

export function isDay(value: unknown): value is Day {
  if (typeof value !== 'string' || !/^\d{4}-\d{2}-\d{2}$/.test(value)) return false
  const date = noonUtc(value)
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(value)
}

/** Browsers take the two digits of a year for one of the first century: 01/05/27 reads 0027-01-05. */
const withCentury = (typed: string) => typed.replace(/^00(?=\d\d-)/, '20')

/** What a date input holds, as people mean it: empty text while it is empty, and null for a year that nobody means. */
export function typedDay(value: string): Day | null {
  const day = withCentury(value)
  return !day || (isDay(day) && day >= '2000' && day < '2101') ? day : null
}

/** The day a Date shows on the device's own calendar. */
export function dayOfDate(date: Date): Day {
  return `${String(date.getFullYear()).padStart(4, '0')}-${pad2(date.getMonth() + 1)}-${pad2(date.getDate())}`
}

/** Local midnight of a day, or null for anything that does not begin with a real day. */
export function dateOfDay(value: unknown): Date | null {
  const found = typeof value === 'string' && /^(\d{4})-(\d\d)-(\d\d)/.exec(value)
  if (!found) return null
  const month = Number(found[2]) - 1
  const date = new Date(Number(found[1]), month, Number(found[3]))
  // A day that the month does not have runs over into another one.
  return date.getMonth() === month ? date : null
}

export function addDays(day: Day, count: number): Day {
  const date = noonUtc(day)
  date.setUTCDate(date.getUTCDate() + count)
  return date.toISOString().slice(0, 10)
}

/** Whole days from one day to the other; negative when `to` is earlier. */
export function daysBetween(from: Day, to: Day): number {
  return Math.round((noonUtc(to).getTime() - noonUtc(from).getTime()) / DAY_MS)
}

/** 0 (Sunday) to 6 (Saturday). */
export function weekdayOf(day: Day): number {
  return noonUtc(day).getUTCDay()
}

export function weekStartOf(day: Day, weekStart: 'sun' | 'mon'): Day {
  const weekday = weekdayOf(day)
  return addDays(day, -(weekStart === 'sun' ? weekday : (weekday + 6) % 7))
}

/** "Wed, Nov 18", with the year behind it when one is given. */
export function shortDayLabel(day: Day, year?: string): string {
  const name = WEEKDAYS[weekdayOf(day)]?.slice(0, 3)
  const month = MONTHS[Number(day.slice(5, 7)) - 1]?.slice(0, 3)
  return `${name}, ${month} ${Number(day.slice(8, 10))}${year ? `, ${year}` : ''}`
}

/** Local midnight that many calendar days after a date, however long the days in between were. */
export function datePlusDays(date: Date, count: number): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + count)
}

/** A number that orders the local calendar days of dates, whatever their time of day. */
export function dayNumber(date: Date): number {
  return date.getFullYear() * 10_000 + (date.getMonth() + 1) * 100 + date.getDate()
}

/** Whether a day, or the day that a longer text begins with, lies in a range with both ends included. */
export function isWithin(value: string | null | undefined, start: Day, end: Day): boolean {
  const day = (value ?? '').slice(0, 10)
  return day !== '' && day >= start && day <= end
}
