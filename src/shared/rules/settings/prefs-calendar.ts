/*
 * Reads stored calendar preferences field by field, with a default for what cannot be used, and
 * turns the hours into slot labels. mergeCalendar and timeSlots both go through mergeHours, so the
 * loop that makes slots gets readable times, an end after the start and a step above zero.
 * validateCalendar gives messages for a draft where the merge falls back in silence. slotFinder
 * places times among the labels, which it expects in ascending order.
 */
import { labelOf, minutesOf } from '../time/clock.ts'
import type { WeekStart } from '../time/week.ts'
import { listOf, objectOf, oneOf } from '../values/stored.ts'

/** Calendar preferences, and the time slots that follow from the calendar's hours. */

export const VIEWS = ['agenda', 'week', 'month', 'day', 'map'] as const
export type CalendarView = (typeof VIEWS)[number]

export interface CalendarHours {
  /** HH:MM on the 24-hour clock. */
  start: string
  end: string
  step: number
}

export interface CalendarPrefs {
  default_view: CalendarView
  week_start: WeekStart
  views: CalendarView[]
  hours: CalendarHours
  work_days: number[]
  hide_revenue: boolean
}

export const CAL_DEFAULTS: CalendarPrefs = {
  default_view: 'agenda',
  week_start: 'mon',
  views: [...VIEWS],
  hours: { start: '07:00', end: '19:00', step: 30 },
  work_days: [1, 2, 3, 4, 5, 6],
  hide_revenue: false,
}

const STEPS = [15, 30, 60]
const WEEKDAY_NUMBERS = [0, 1, 2, 3, 4, 5, 6]

/**
 * Minutes since midnight, or null unless both parts have two digits and are in range: "07:30"
 * gives 450, "8:00" and "24:00" give null.
 */
function clockMinutes(value: unknown): number | null {
  const match = typeof value === 'string' ? /^(\d{2}):(\d{2})$/.exec(value) : null
  if (!match) return null
  const hour = Number(match[1])
  const minute = Number(match[2])
  return hour < 24 && minute < 60 ? hour * 60 + minute : null
}

/**
 * Zero also stands for an unreadable time, so one test for a positive length covers both kinds of
 * bad hours. 17:00 to 08:00 gives -540.
 */
function dayLength(start: unknown, end: unknown): number {
  const from = clockMinutes(start)
  const to = clockMinutes(end)
  return from === null || to === null ? 0 : to - from
}

function mergeHours(stored: unknown): CalendarHours {
  const hours = objectOf(stored)
  // Start and end are taken together or not at all, since a stored time beside a default one could
  // end before it starts. The step is judged on its own: "15" as text becomes 15.
  const { start, end } =
    dayLength(hours.start, hours.end) > 0 ? (hours as unknown as CalendarHours) : CAL_DEFAULTS.hours
  return { start, end, step: oneOf(STEPS, Number(hours.step)) ?? CAL_DEFAULTS.hours.step }
}

export function mergeCalendar(stored?: unknown): CalendarPrefs {
  const from = objectOf(stored)
  // Filtering the constant list drops unknown and repeated views and settles their order: ['map',
  // 'day'] becomes ['day', 'map'].
  const shown = VIEWS.filter((view) => listOf(from.views).includes(view))
  const views = shown.length ? shown : [...CAL_DEFAULTS.views]
  const view = oneOf(VIEWS, from.default_view) ?? CAL_DEFAULTS.default_view
  const workDays = WEEKDAY_NUMBERS.filter((day) => listOf(from.work_days).includes(day))
  return {
    default_view: views.includes(view) ? view : views[0]!,
    week_start: oneOf(['sun', 'mon'] as const, from.week_start) ?? CAL_DEFAULTS.week_start,
    views,
    hours: mergeHours(from.hours),
    work_days: workDays.length ? workDays : [...CAL_DEFAULTS.work_days],
    hide_revenue: from.hide_revenue === true,
  }
}

export function validateCalendar(draft: unknown): string[] {
  const { views, work_days, hours, default_view } = objectOf(draft)
  const { start, end, step } = objectOf(hours)
  const errors: string[] = []
  if (!listOf(views).length) errors.push('Pick at least one view.')
  if (!listOf(work_days).length) errors.push('Pick at least one work day.')
  if (dayLength(start, end) <= 0) errors.push('The day must end after it starts.')
  if (!STEPS.includes(Number(step))) errors.push('Pick a time step.')
  // Skipped while no view is picked, which has its own message above.
  if (listOf(views).length && !listOf(views).includes(default_view)) {
    errors.push('The default view must be one of the shown views.')
  }
  return errors
}

/** The calendar's slot labels, from the first hour up to the last. */
export function timeSlots(hours?: unknown): string[] {
  const { start, end, step } = mergeHours(hours)
  const slots: string[] = []
  // The end is no slot itself: 07:00 to 19:00 by 30 gives 24 labels, the last of them 6:30 PM.
  for (let at = clockMinutes(start)!; at < clockMinutes(end)!; at += step) slots.push(labelOf(at))
  return slots
}

/** Finds the slot of many times over one list of slots, whose labels are read once. */
export function slotFinder(slots: readonly string[]): (time: string | null | undefined) => string | null {
  const starts = slots.map((slot) => ({ slot, minutes: minutesOf(slot) }))
  const own = new Set(slots)
  return (time) => {
    if (time && own.has(time)) return time
    const minutes = minutesOf(time)
    // Searching from the end finds the latest start that is not after the time, which holds only
    // for ascending slots. Null is returned only for an empty list.
    const started = starts.findLast((slot) => minutes !== null && slot.minutes !== null && slot.minutes <= minutes)
    return (started ?? starts[0])?.slot ?? null
  }
}

/** The slot a time belongs in: the last one that has begun, or the first for early and unreadable times. */
export function slotForTime(time: string | null | undefined, slots: readonly string[]): string | null {
  return slotFinder(slots)(time)
}
