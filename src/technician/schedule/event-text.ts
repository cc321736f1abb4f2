/*
 * Words an event's time and dates for cards and sheet, which bring their own date format.
 */
import type { CalendarEvent } from '../../shared/business/records/event.ts'

/** When an event is, in words. */

export const eventTimeText = ({ allDay, time, endTime }: CalendarEvent) =>
  allDay ? 'All day' : [time, endTime].filter(Boolean).join(' – ')

/**
 * An event within one day gets a single date.
 */
export function eventDatesText({ date, endDate }: CalendarEvent, format: (date: Date) => string): string {
  return endDate > date ? `${format(date)} – ${format(endDate)}` : format(date)
}
