import { dropoffProblem, type ScheduleState } from '../../../shared/rules/jobs/schedule.ts'
import { addDays, type Day, daysBetween } from '../../../shared/rules/time/days.ts'

/**
 * A job's schedule on another day or time. The planned drop-off keeps its distance in days; where it would then be after
 * the start, the vehicle comes at the start.
 */
export function movedTo(before: ScheduleState, date: Day, time: string): ScheduleState {
  const { dropoffDate } = before
  const by = before.date ? daysBetween(before.date, date) : 0
  const moved = { ...before, date, time, allDay: !time, dropoffDate: dropoffDate && addDays(dropoffDate, by) }
  return dropoffProblem(moved) ? { ...moved, dropoffDate: null, dropoffTime: null } : moved
}
