import type { CalendarEvent } from '../../shared/business/records/event.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { eventCoversDay } from '../../shared/rules/calendar/event-times.ts'
import { balanceDue } from '../../shared/rules/money/job-balance.ts'
import { minutesOf } from '../../shared/rules/time/clock.ts'
import { dateOfDay, dayNumber } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'

/** Which jobs and events the lists show, and in which order. */

/** A job without a time stands where the day begins. */
const FIRST_TIME = '8:00 AM'

export type Entry = { job: JobRecord } | { event: CalendarEvent }

const BEFORE_ALL = -1
const AFTER_ALL = 1440
const minuteOf = (label: string) => minutesOf(label) ?? AFTER_ALL

/** By day and time in one list. What began before today stands at today; of equal ones jobs come first. */
function inOrder(jobs: readonly JobRecord[], events: readonly CalendarEvent[], today: Date): Entry[] {
  const entries = [
    ...jobs.map((job) => ({
      entry: { job },
      day: dayNumber(job.date),
      minute: minuteOf(job.allDay ? FIRST_TIME : job.time),
    })),
    ...events.map((event) => ({
      entry: { event },
      day: Math.max(dayNumber(event.date), dayNumber(today)),
      minute: event.allDay ? BEFORE_ALL : minuteOf(event.time),
    })),
  ]
  return entries.sort((a, b) => a.day - b.day || a.minute - b.minute).map(({ entry }) => entry)
}

/** So long after its planned start a job that nobody began is still to come, though midnight lies in between. */
const LATE_MINUTES = 6 * 60

/**
 * A night's work doesn't end with its day: what is in progress stays, what was completed since yesterday until it is paid, and
 * what was planned for yesterday while it may still begin. The device's midnight may come before that of the business.
 */
export function isFromLastNight(job: JobRecord, today: Date, now = TovrenaTZ.now()): boolean {
  const { date, status, allDay, time, endTime } = job
  if (date >= today) return false
  if (status === 'In Progress') return true
  // A plan of several days goes on, though nobody began on its first.
  if (status === 'Confirmed' && endTime && new Date(endTime).getTime() > Date.now()) return true
  const yesterday = dayNumber(today) - 1
  if (status === 'Completed') {
    const ended = endTime ? dayNumber(new Date(endTime)) : 0
    return Math.max(dayNumber(date), ended) >= yesterday && balanceDue(job) > 0
  }
  if (dayNumber(date) < yesterday) return false
  const daysSince = dayNumber(dateOfDay(now.day)!) - dayNumber(date)
  const isLate = allDay || daysSince * 1440 + now.minutes - minuteOf(time) > LATE_MINUTES
  return status === 'Confirmed' && (daysSince <= 0 || !isLate)
}

export function ofToday(
  jobs: readonly JobRecord[],
  events: readonly CalendarEvent[],
  today: Date,
  now = TovrenaTZ.now(),
) {
  // A job planned for 1 AM may begin before midnight.
  const isNow = (job: JobRecord) => dayNumber(job.date) === dayNumber(today) || job.status === 'In Progress'
  const todays = jobs.filter((job) => isNow(job) || isFromLastNight(job, today, now))
  const completed = todays.filter(({ status }) => status === 'Completed').length
  return {
    jobs: todays.length,
    completed,
    remaining: todays.length - completed,
    entries: inOrder(
      todays,
      events.filter((event) => eventCoversDay(event, today)),
      today,
    ),
  }
}

/** Entries in their order, day by day. */
export function byDay(entries: readonly Entry[], today: Date): { date: Date; entries: Entry[] }[] {
  const days: { date: Date; entries: Entry[] }[] = []
  for (const entry of entries) {
    const own = 'job' in entry ? entry.job.date : entry.event.date
    const date = own > today ? own : today
    const day = days.at(-1)
    if (day && dayNumber(day.date) === dayNumber(date)) day.entries.push(entry)
    else days.push({ date, entries: [entry] })
  }
  return days
}

export type JobsTab = 'upcoming' | 'completed'

/** The days from today to `last`. Events are nothing to look back at. */
export function ofTab(
  tab: JobsTab,
  jobs: readonly JobRecord[],
  events: readonly CalendarEvent[],
  today: Date,
  last: Date,
): Entry[] {
  const within = jobs.filter((job) => (job.date >= today && job.date <= last) || isFromLastNight(job, today))
  if (tab === 'completed') {
    return inOrder(
      within.filter(({ status }) => status === 'Completed'),
      [],
      today,
    )
  }
  return inOrder(
    within.filter(({ status }) => status !== 'Completed'),
    events.filter(({ date, endDate }) => endDate >= today && date <= last),
    today,
  )
}
