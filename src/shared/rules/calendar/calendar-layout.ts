import { normalizeStatus } from '../jobs/job-status.ts'
import { slotFinder } from '../settings/prefs-calendar.ts'
import { minutesOf } from '../time/clock.ts'
import { dayNumber } from '../time/days.ts'
import { daysOf, type Period } from './calendar-period.ts'
import { type CalendarEventTimes, slotsOfEvent } from './event-times.ts'

/** Where jobs and events stand in the calendar's views. */

export interface PlacedJob {
  date: Date
  /** For a job without a time of day only a stand-in. */
  time?: string | null
  allDay?: boolean
  /** Not scheduled yet; its date is then the calendar's today. */
  undated?: boolean
  status?: string | null
}

const UNREADABLE_LAST = 9999
const UNDATED_LAST = 10_000

/** Minutes to sort clock labels by. */
function timeKey(time: string | null | undefined): number {
  return minutesOf(time) ?? UNREADABLE_LAST
}

interface Timed {
  time?: string | null
  allDay?: boolean | null
  undated?: boolean
}

/** What takes the whole day comes first, what has no day yet last. */
function orderKey({ time, allDay, undated }: Timed): number {
  if (undated) return UNDATED_LAST
  return allDay ? -1 : timeKey(time)
}

function sortedByTime<E extends Timed>(entries: readonly E[]): E[] {
  return entries
    .map((entry) => ({ entry, key: orderKey(entry) }))
    .sort((a, b) => a.key - b.key)
    .map(({ entry }) => entry)
}

/** Jobs by the number of their day, each day in the order given. */
export function jobsByDay<J extends PlacedJob>(jobs: readonly J[]): Map<number, J[]> {
  const days = new Map<number, J[]>()
  for (const job of jobs) {
    const key = dayNumber(job.date)
    const day = days.get(key)
    if (day) day.push(job)
    else days.set(key, [job])
  }
  return days
}

/** The days of the given jobs that have work; a cancelled job is none. */
export function busyDays(jobs: readonly PlacedJob[]): Set<number> {
  const busy = new Set<number>()
  for (const job of jobs) if (normalizeStatus(job.status) !== 'Cancelled') busy.add(dayNumber(job.date))
  return busy
}

/** The events of each day of a period, all-day ones first, then by time. */
export function eventsByDay<E extends CalendarEventTimes>(events: readonly E[], period: Period): Map<number, E[]> {
  const days = daysOf(period).map((day) => ({ key: dayNumber(day), events: [] as E[] }))
  for (const event of events) {
    const first = dayNumber(event.date)
    const last = dayNumber(event.endDate ?? event.date)
    for (const day of days) if (day.key >= first && day.key <= last) day.events.push(event)
  }
  return new Map(days.map(({ key, events: onDay }) => [key, sortedByTime(onDay)]))
}

export interface AgendaDay<J, E> {
  date: Date
  jobs: J[]
  events: E[]
}

/** The days of a period that have something, each with its events and its jobs by time. */
export function agendaDays<J extends PlacedJob, E extends CalendarEventTimes>(
  jobs: readonly J[],
  events: readonly E[],
  period: Period,
): AgendaDay<J, E>[] {
  const jobDays = jobsByDay(jobs)
  const eventDays = eventsByDay(events, period)
  return daysOf(period)
    .map((date) => {
      const key = dayNumber(date)
      return { date, jobs: sortedByTime(jobDays.get(key) ?? []), events: eventDays.get(key) ?? [] }
    })
    .filter((day) => day.jobs.length > 0 || day.events.length > 0)
}

export interface SlotContent<J, E> {
  slot: string
  jobs: J[]
  /** Timed events whose first slot this is. */
  starting: E[]
  /** Timed events that run on from an earlier slot. */
  running: E[]
}

/** One day's timed jobs and events in the calendar's time slots. Every job stands in exactly one. */
export function daySlots<J extends PlacedJob, E extends CalendarEventTimes>(
  jobs: readonly J[],
  events: readonly E[],
  slots: readonly string[],
): SlotContent<J, E>[] {
  const rows = new Map(slots.map((slot) => [slot, { slot, jobs: [], starting: [], running: [] } as SlotContent<J, E>]))
  const slotOf = slotFinder(slots)
  for (const job of jobs) rows.get(slotOf(job.time) ?? '')?.jobs.push(job)
  for (const event of events) {
    if (event.allDay) continue
    slotsOfEvent(event, slots).forEach((slot, index) => {
      rows.get(slot)?.[index === 0 ? 'starting' : 'running'].push(event)
    })
  }
  return [...rows.values()]
}

export interface MonthCell<J, E> {
  eventPills: E[]
  jobPills: J[]
  /** How many jobs and events have no pill. */
  more: number
  eventDots: E[]
  jobDots: J[]
}

/** What fits into a day of the month view: three pills, or four dots on a narrow screen, two of them events at most. */
export function monthCell<J extends PlacedJob, E>(jobs: readonly J[], events: readonly E[]): MonthCell<J, E> {
  const shownEvents = events.slice(0, 2)
  const byTime = sortedByTime(jobs)
  const jobPills = byTime.slice(0, 3 - shownEvents.length)
  return {
    eventPills: shownEvents,
    jobPills,
    more: jobs.length + events.length - jobPills.length - shownEvents.length,
    eventDots: shownEvents,
    jobDots: byTime.slice(0, 4 - shownEvents.length),
  }
}
