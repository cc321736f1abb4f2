/*
 * Turns a job record into the state that the schedule fields edit, with an empty string for an
 * undated day or a missing time.
 */
import { hasTime, jobMinutes } from '../business/job-view.ts'
import type { JobRecord } from '../business/records/job.ts'
import type { ScheduleState } from '../rules/jobs/schedule.ts'
import { dayOfDate } from '../rules/time/days.ts'

const USUAL_MINUTES = 120

/** A job's schedule, to be edited. */
export function scheduleOf(job: JobRecord): ScheduleState {
  // Zero minutes become 120. A drop-off time counts only together with its day.
  return {
    date: job.undated ? '' : dayOfDate(job.date),
    time: hasTime(job) ? job.time : '',
    allDay: job.allDay,
    duration: jobMinutes(job) || USUAL_MINUTES,
    shop: job.locationType === 'shop',
    dropoffDate: job.dropoffDate,
    dropoffTime: job.dropoffDate && job.dropoffTime,
  }
}
