import { type Day, isDay } from './days.ts'

/** Wall time in a time zone and back. One formatter per zone is kept: making one costs far more than using it. */

const DAY_MS = 86_400_000

const formatters = new Map<string, Intl.DateTimeFormat | null>()

function formatterOf(zone: string): Intl.DateTimeFormat | null {
  let formatter = formatters.get(zone)
  if (formatter === undefined) {
    try {
      formatter = new Intl.DateTimeFormat('en-US', {
        timeZone: zone,
        year: 'numeric',
        month: '2-digit',
        day: '2-digit',
        hour: '2-digit',
        minute: '2-digit',
        second: '2-digit',
        hourCycle: 'h23',
      })
    } catch {
      formatter = null
    }
    formatters.set(zone, formatter)
  }
  return formatter
}

export function isZone(zone: unknown): zone is string {
  return typeof zone === 'string' && zone !== '' && zone.length <= 64 && formatterOf(zone) !== null
}

export interface WallTime {
  day: Day
  /** Minutes since midnight. */
  minutes: number
}

/** The calendar day and time of day that a clock in the zone shows at an instant. The zone must be valid. */
export function wallTime(at: Date | number, zone: string): WallTime {
  const time = Number(at)
  const midnight = Math.floor(time / DAY_MS) * DAY_MS
  const offset = offsetAtMidnight(midnight, zone)
  if (offset !== offsetAtMidnight(midnight + DAY_MS, zone)) return lookUp(time, zone)
  const shown = time + offset
  const start = Math.floor(shown / DAY_MS) * DAY_MS
  return { day: dayText(start), minutes: Math.floor((shown - start) / 60_000) }
}

/**
 * Formatting takes so long that the shifts of a large team could not be drawn in time. On days without a clock change
 * the offset at their midnights (UTC) says it all.
 */
const offsets = new Map<string, Map<number, number>>()

function offsetAtMidnight(midnight: number, zone: string): number {
  const ofZone = offsets.get(zone) ?? new Map<number, number>()
  let offset = ofZone.get(midnight)
  if (offset === undefined) {
    const { day, minutes } = lookUp(midnight, zone)
    offset = Date.parse(`${day}T00:00:00Z`) + minutes * 60_000 - midnight
    offsets.set(zone, ofZone.set(midnight, offset))
  }
  return offset
}

const dayTexts = new Map<number, Day>()

/** The date of a midnight (UTC), which many instants of a screen share. */
function dayText(midnight: number): Day {
  let text = dayTexts.get(midnight)
  if (text === undefined) {
    text = new Date(midnight).toISOString().slice(0, 10)
    dayTexts.set(midnight, text)
  }
  return text
}

function lookUp(at: number, zone: string): WallTime {
  const parts: Record<string, string> = {}
  for (const part of formatterOf(zone)?.formatToParts(at) ?? []) parts[part.type] = part.value
  return {
    day: `${String(parts.year).padStart(4, '0')}-${parts.month}-${parts.day}`,
    minutes: (Number(parts.hour) % 24) * 60 + Number(parts.minute),
  }
}

/**
 * The instant at which a clock in the zone shows the given wall time. On the day of a clock change the hour that is shown
 * twice, or skipped, is read as if the change were still to come: the first of the two, or the time after the gap.
 */
export function instantOf(day: Day, minutes: number, zone: string): Date | null {
  if (!isDay(day) || !isZone(zone)) return null
  const midnight = Date.parse(`${day}T00:00:00Z`)
  const wanted = midnight + minutes * 60_000
  // The zone's own day lies between these two midnights (UTC), wherever on earth it is.
  const before = wanted - offsetAtMidnight(midnight - DAY_MS, zone)
  const after = wanted - offsetAtMidnight(midnight + 2 * DAY_MS, zone)
  const isShown = (at: number) => {
    const shown = wallTime(at, zone)
    return Date.parse(`${shown.day}T00:00:00Z`) + shown.minutes * 60_000 === wanted
  }
  return new Date(before === after || isShown(before) || !isShown(after) ? before : after)
}
