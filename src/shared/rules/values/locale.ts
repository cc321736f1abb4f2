/*
 * Turns dates, clock labels and amounts into text by one set of formats that the whole module
 * shares. `set` replaces that set and the formatters look it up at each call, so it must run
 * before them; until then the defaults hold. What is no valid date gives an empty text instead of
 * an error.
 */
import { fieldTime, minutesOf, pad2 } from '../time/clock.ts'
import { MONTHS, WEEKDAYS } from '../time/days.ts'
import { num } from './cents.ts'

/** Dates, times and amounts as text, in the formats that the business chose. */

export interface Formats {
  date_order: 'mdy' | 'dmy' | 'ymd'
  time: '12h' | '24h'
  thousands: ',' | '.' | ' ' | ''
  decimal: '.' | ','
}

export const DEFAULT_FORMATS: Readonly<Formats> = { date_order: 'mdy', time: '12h', thousands: ',', decimal: '.' }

/** Two equal signs would make amounts unreadable: both go back to the default. */
export function withDistinctSigns<F extends Formats>(formats: F): F {
  if (formats.thousands !== formats.decimal) return formats
  return { ...formats, thousands: DEFAULT_FORMATS.thousands, decimal: DEFAULT_FORMATS.decimal }
}

let formats: Formats = { ...DEFAULT_FORMATS }

export function set(prefs?: Partial<Formats> | null): void {
  // What `prefs` leaves out comes from the defaults, not from the formats before, so `set()` alone
  // resets them. `{ decimal: ',' }` alone meets the default comma for thousands: both signs go
  // back, and 1234.5 still reads "1,234.50".
  formats = withDistinctSigns({ ...DEFAULT_FORMATS, ...prefs })
}

export function get(): Formats {
  // A copy, so that a caller who changes it leaves the shared formats as they are.
  return { ...formats }
}

export type DateStyle = 'short' | 'agenda' | 'long' | 'numeric'

export function formatDate(date: unknown, style?: DateStyle): string {
  if (!(date instanceof Date) || Number.isNaN(date.getTime())) return ''
  const order = formats.date_order
  const month = MONTHS[date.getMonth()]!
  const mon = month.slice(0, 3)
  const day = date.getDate()
  const year = String(date.getFullYear())
  const weekday = WEEKDAYS[date.getDay()]!
  const monthFirst = order === 'mdy'
  if (style === 'agenda') return `${weekday}, ${monthFirst ? `${mon} ${day}` : `${day} ${mon}`}`
  if (style === 'long') {
    if (monthFirst) return `${weekday}, ${month} ${day}, ${year}`
    return order === 'dmy' ? `${weekday} ${day} ${month} ${year}` : `${year} ${month} ${day}, ${weekday}`
  }
  if (style === 'numeric') {
    const mm = pad2(date.getMonth() + 1)
    const dd = pad2(day)
    const yy = year.slice(2)
    if (monthFirst) return `${mm}/${dd}/${yy}`
    return order === 'dmy' ? `${dd}/${mm}/${yy}` : `${yy}-${mm}-${dd}`
  }
  if (monthFirst) return `${mon} ${day}`
  return order === 'dmy' ? `${day} ${mon}` : `${year} ${mon} ${day}`
}

/** The short date, with its year when that is not the present one. */
export function formatListDate(date: unknown, thisYear: number): string {
  const short = formatDate(date, 'short')
  // A year-first date holds its year already.
  if (!(date instanceof Date) || formats.date_order === 'ymd' || date.getFullYear() === thisYear) return short
  // An invalid date gets this far, because its year is NaN and equals no other; its empty short
  // text then keeps "NaN" from being shown.
  return short && `${short}${formats.date_order === 'mdy' ? ',' : ''} ${date.getFullYear()}`
}

/** A stored clock label ("7:30 AM") on the business's clock. */
export function formatTime(label: string | null | undefined): string {
  if (!label) return ''
  const minutes = formats.time === '24h' ? minutesOf(label) : null
  return minutes === null ? label : fieldTime(minutes)
}

/**
 * Finds the empty places that have a multiple of three digits up to the end: one in "1234", two in
 * "1234567". `\B` rules out the place before the first digit, so "123" stays whole.
 */
const THOUSANDS = /\B(?=(\d{3})+$)/g

export function formatNumber(value: unknown, decimals = 2): string {
  const n = num(value)
  const [whole = '', fraction] = Math.abs(n).toFixed(decimals).split('.')
  const grouped = whole.replace(THOUSANDS, () => formats.thousands)
  return `${n < 0 ? '-' : ''}${grouped}${fraction ? formats.decimal + fraction : ''}`
}

export function formatMoney(value: unknown): string {
  const n = num(value)
  // The sign goes before the dollar, so the number is passed without it: -5 gives "-$5.00".
  return `${n < 0 ? '-' : ''}$${formatNumber(Math.abs(n))}`
}
