/*
 * Reads the formats of a business one by one, with a default for each, and checks the separators
 * of a draft. Equal separators are mended by withDistinctSigns on reading, but reported by
 * validateLocale.
 */
import { isZone } from '../time/zones.ts'
import { DEFAULT_FORMATS, type Formats, withDistinctSigns } from '../values/locale.ts'
import { objectOf, oneOf } from '../values/stored.ts'

/** Formats and time zone of the business. */

export interface LocalePrefs extends Formats {
  timezone?: string
}

export const LOCALE_DEFAULTS: Readonly<Formats> = DEFAULT_FORMATS

const THOUSANDS = [',', '.', ' ', ''] as const
const DECIMALS = ['.', ','] as const

export function mergeLocale(stored?: unknown): LocalePrefs {
  const from = objectOf(stored)
  const merged = withDistinctSigns<LocalePrefs>({
    date_order: oneOf(['mdy', 'dmy', 'ymd'] as const, from.date_order) ?? LOCALE_DEFAULTS.date_order,
    time: oneOf(['12h', '24h'] as const, from.time) ?? LOCALE_DEFAULTS.time,
    thousands: oneOf(THOUSANDS, from.thousands) ?? LOCALE_DEFAULTS.thousands,
    decimal: oneOf(DECIMALS, from.decimal) ?? LOCALE_DEFAULTS.decimal,
  })
  // The zone has no default: an unknown one leaves the key out.
  return isZone(from.timezone) ? { ...merged, timezone: from.timezone } : merged
}

export function validateLocale(draft: unknown): string[] {
  const { thousands, decimal } = objectOf(draft)
  // Unreadable separators return first: two missing ones would be equal to each other and bring
  // the wrong message.
  if (oneOf(THOUSANDS, thousands) === undefined || oneOf(DECIMALS, decimal) === undefined) return ['Pick separators.']
  return thousands === decimal ? ['Thousands and decimal separators must be different.'] : []
}
