import type { Row } from '../../platform/database.ts'
import { dateOfDay } from '../../rules/time/days.ts'
import { deviceToday } from '../today.ts'
import { CUSTOMER_COLUMNS, type CustomerRow } from './customer.ts'

export type EventRow = Row<'events'> & { customers?: CustomerRow | null }

/** For events whose customers may not be on the page yet. */
export const EVENT_AND_CUSTOMER_COLUMNS = `*,customers(${CUSTOMER_COLUMNS})`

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
  const date = dateOfDay(row.event_date) ?? deviceToday()
  const end = dateOfDay(row.end_date)
  return {
    id: row.id,
    row,
    title: row.title || '',
    date,
    time: row.event_time || '',
    endDate: end && end > date ? end : date,
    endTime: row.end_time || '',
    allDay: Boolean(row.all_day),
    notes: row.notes || '',
    type: row.event_type || 'Other',
    isPrivate: Boolean(row.is_private),
    seriesId: row.series_id,
  }
}
