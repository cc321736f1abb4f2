import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import type { Period } from '../../shared/rules/calendar/calendar-period.ts'
import type { CalendarView } from '../../shared/rules/settings/prefs-calendar.ts'

/** What one drawing of the calendar works with, made once and handed to all its parts. */
export interface Drawing {
  view: CalendarView
  period: Period
  /** The period's visible jobs. */
  jobs: JobRecord[]
  /** Whether these are all of them, or others are still on their way. */
  isWhole: boolean
  today: Date
  slots: string[]
  minutesOf: (job: JobRecord) => number | null
}

/** What stands in one column of the week. */
export interface WeekDay {
  date: Date
  /** With a time of day, like the events. */
  jobs: JobRecord[]
  events: CalendarEvent[]
  allDay: (CalendarEvent | JobRecord)[]
}
