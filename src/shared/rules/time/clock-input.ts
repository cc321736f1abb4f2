import { fieldTime } from './clock.ts'
import { typedDay } from './days.ts'
import { instantOf, wallTime } from './zones.ts'

/** Instants in `datetime-local` fields that show the business's clock, wherever the device is. */

export function toLocalInput(instant: string | null | undefined, zone: string): string {
  if (!instant) return ''
  const { day, minutes } = wallTime(Date.parse(instant), zone)
  return `${day}T${fieldTime(minutes)}`
}

/** Null for an empty or half-typed field. */
export function fromLocalInput(value: string, zone: string): string | null {
  const [, typed = '', hour, minute] = /^(\d{4}-\d\d-\d\d)T(\d\d):(\d\d)/.exec(value) ?? []
  const day = typedDay(typed)
  if (!day) return null
  return instantOf(day, Number(hour) * 60 + Number(minute), zone)?.toISOString() ?? null
}
