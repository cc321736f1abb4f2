import type { Row } from '../../platform/database.ts'
import { dateOfDay } from '../../rules/days.ts'
import { today } from '../today.ts'

/** One date of the calendar's other entries; a repeating series is one record for each of its dates. */
export interface CalendarEvent {
  id: string
  row: Row<'events'>
  title: string
  date: Date
  time: string
  endDate: Date
  endTime: string
  allDay: boolean
  notes: string
  type: string
  isPrivate: boolean
  seriesId: string | null
}

export function eventFromRow(row: Row<'events'>): CalendarEvent {
  const date = dateOfDay(row.event_date) ?? today()
  return {
    id: row.id,
    row,
    title: row.title || '',
    date,
    time: row.event_time || '',
    endDate: dateOfDay(row.end_date) ?? date,
    endTime: row.end_time || '',
    allDay: Boolean(row.all_day),
    notes: row.notes || '',
    type: row.event_type || 'Other',
    isPrivate: Boolean(row.is_private),
    seriesId: row.series_id,
  }
}
