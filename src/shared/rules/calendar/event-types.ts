/**
 * Kinds of calendar events. Each has a colour class `ev-t-<slug>`. An event can keep customers from booking, never the
 * team from planning.
 */

export const TYPES = ['Meeting', 'Consultation', 'Reminder', 'Time Off', 'Closed', 'Other'] as const
export type EventType = (typeof TYPES)[number]

export function eventType(stored: unknown): EventType {
  return TYPES.find((type) => type === stored) ?? 'Other'
}

export function typeSlug(stored: unknown): string {
  return eventType(stored).toLowerCase().replaceAll(' ', '-')
}

/** Whether customers cannot book during such an event unless somebody decides otherwise. */
export function defaultBlocks(stored: unknown): boolean {
  return stored === 'Closed' || stored === 'Time Off'
}
