import type { Day } from './days.ts'
import { isZone, type WallTime, wallTime } from './zones.ts'

/** The business's time zone: it decides what "today" is for sale prices, past-due invoices, gift cards and pay. */

export const DEFAULT = 'America/New_York'

export interface ZoneSettings {
  locale_prefs?: unknown
}

let openSettings: () => ZoneSettings | null | undefined = () => null

/** Tells the rules where the open business's settings are; without it they work in the default zone. */
export function readSettingsFrom(reader: () => ZoneSettings | null | undefined): void {
  openSettings = reader
}

export const valid = isZone

/** The zone of a settings row. */
export function of(settings: ZoneSettings | null | undefined): string {
  const prefs = settings?.locale_prefs
  const zone = typeof prefs === 'object' && prefs !== null ? (prefs as { timezone?: unknown }).timezone : null
  return valid(zone) ? zone : DEFAULT
}

/** The open business's zone. */
export function current(): string {
  return of(openSettings())
}

/** Day and minutes since midnight on the business's clock. */
export function now(tz?: string | null, at: Date | number = Date.now()): WallTime {
  return wallTime(at, valid(tz) ? tz : current())
}

export function today(tz?: string | null, at?: Date | number): Day {
  return now(tz, at).day
}
