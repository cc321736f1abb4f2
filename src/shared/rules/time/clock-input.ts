import { fieldTime } from './clock.ts'
import { instantOf, wallTime } from './zones.ts'

/** Instants in `datetime-local` fields that show the business's clock, wherever the device is. */

export function toLocalInput(instant: string | null | undefined, zone: string): string {
  if (!instant) return ''
  const { day, minutes } = wallTime(Date.parse(instant), zone)
  return `${day}T${fieldTime(minutes)}`
}

/** Null for an empty or half-typed field. Of a time that the clock shows twice it is the first one. */
export function fromLocalInput(value: string, zone: string): string | null {
  const [, day, hour, minute] = /^(\d{4}-\d\d-\d\d)T(\d\d):(\d\d)/.exec(value) ?? []
  if (!day) return null
  // In the hour that a spring change skips, the third pass settles on the time after it.
  return instantOf(day, Number(hour) * 60 + Number(minute), zone, 3)?.toISOString() ?? null
}
