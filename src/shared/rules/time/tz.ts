import type { Day } from './days.ts'
import { isZone, type WallTime, wallTime } from './zones.ts'

/**
 * The business's time zone: it decides what "today" is for sale prices, estimates, past-due invoices, gift cards and pay.
 * Decided in the database, too: `app.tz` in backend/schema/tables/02-rights.sql.
 * What goes by the device's own day: src/shared/business/today.ts.
 */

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

/** The day on the open business's clock, or in another zone. The device's own day is `deviceToday`. */
export function businessDay(tz?: string | null, at?: Date | number): Day {
  return now(tz, at).day
}

/** The name under which the page publishes it. */
export { businessDay as today }

/** The business day of an instant; the empty text, which is in no week, when it cannot be read. */
export function dayOf(instant: string | null | undefined): Day {
  const at = Date.parse(instant ?? '')
  return Number.isNaN(at) ? '' : businessDay(null, at)
}

export interface ZoneGroup {
  label: string
  zones: { id: string; label: string }[]
}

const NAMED_ZONES: [group: string, zones: [id: string, label: string][]][] = [
  [
    'United States',
    [
      ['America/New_York', 'Eastern Time (New York)'],
      ['America/Chicago', 'Central Time (Chicago)'],
      ['America/Denver', 'Mountain Time (Denver)'],
      ['America/Phoenix', 'Arizona (Phoenix)'],
      ['America/Los_Angeles', 'Pacific Time (Los Angeles)'],
      ['America/Anchorage', 'Alaska (Anchorage)'],
      ['Pacific/Honolulu', 'Hawaii (Honolulu)'],
      ['America/Puerto_Rico', 'Atlantic Time (Puerto Rico)'],
    ],
  ],
  [
    'Canada',
    [
      ['America/St_Johns', 'Newfoundland (St. John’s)'],
      ['America/Halifax', 'Atlantic Time (Halifax)'],
      ['America/Toronto', 'Eastern Time (Toronto)'],
      ['America/Winnipeg', 'Central Time (Winnipeg)'],
      ['America/Regina', 'Saskatchewan (Regina)'],
      ['America/Edmonton', 'Mountain Time (Edmonton)'],
      ['America/Vancouver', 'Pacific Time (Vancouver)'],
    ],
  ],
]

const withSpaces = (id: string) => id.replaceAll('_', ' ')

function supportedZones(): string[] {
  try {
    return Intl.supportedValuesOf('timeZone')
  } catch {
    return []
  }
}

let groups: readonly ZoneGroup[] | null = null

/** The zones to choose from: the usual ones by name, then everything else the platform knows. */
export function choices(): readonly ZoneGroup[] {
  if (groups) return groups
  const named = NAMED_ZONES.map(([label, zones]) => ({
    label,
    zones: zones.filter(([id]) => valid(id)).map(([id, name]) => ({ id, label: name })),
  }))
  const taken = new Set(NAMED_ZONES.flatMap(([, zones]) => zones.map(([id]) => id)))
  const others = supportedZones()
    .filter((id) => !taken.has(id))
    .map((id) => ({ id, label: withSpaces(id) }))
  groups = others.length ? [...named, { label: 'Other', zones: others }] : named
  return groups
}

export function label(tz: string | null | undefined): string {
  if (!tz) return ''
  for (const group of choices()) {
    const zone = group.zones.find(({ id }) => id === tz)
    if (zone) return zone.label
  }
  return withSpaces(tz)
}
