import { slotFinder } from '../settings/prefs-calendar.ts'
import { minutesOf } from '../time/clock.ts'
import { dayNumber } from '../time/days.ts'

/** Where an event stands in the calendar, and how its time reads. */

export interface CalendarEventTimes {
  date: Date
  endDate?: Date | null
  time?: string | null
  endTime?: string | null
  allDay?: boolean | null
}

export function eventCoversDay(event: CalendarEventTimes, date: Date): boolean {
  const day = dayNumber(date)
  return day >= dayNumber(event.date) && day <= dayNumber(event.endDate ?? event.date)
}

/** The slots that a timed event runs through, on each day it covers; none when its start cannot be read. */
export function slotsOfEvent(event: CalendarEventTimes, slots: readonly string[]): string[] {
  if (event.allDay) return [...slots]
  const start = minutesOf(event.time)
  if (start === null) return []
  const first = slotFinder(slots)(event.time)
  if (first === null) return []
  const end = minutesOf(event.endTime)
  if (end === null || end <= start) return [first]
  const running = slots.filter((slot) => {
    const minutes = minutesOf(slot)
    return minutes !== null && minutes >= (minutesOf(first) ?? 0) && minutes < end
  })
  // An event that is over before the first slot still shows there.
  return running.length ? running : [first]
}

const asStored = (label: string) => label

export function eventTimeLabel(event: CalendarEventTimes, fmtTime: (label: string) => string = asStored): string {
  if (event.allDay || !event.time) return 'All Day'
  const start = fmtTime(event.time)
  return event.endTime && event.endTime !== event.time ? `${start} – ${fmtTime(event.endTime)}` : start
}

export interface NamedEvent {
  title?: string | null
  type?: string | null
  isPrivate?: boolean | null
  seriesId?: string | null
}

/** What a screen reader says for an event. */
export function eventAriaLabel(event: NamedEvent, when: string): string {
  const parts = [event.title || 'Event', event.type, when, event.isPrivate && 'Private', event.seriesId && 'Repeats']
  return parts.filter(Boolean).join(', ')
}
