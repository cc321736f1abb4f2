import { labelOf } from '../time/clock.ts'
import { type Day, dayOfDate, isDay, shortDayLabel, WEEKDAYS, weekdayOf } from '../time/days.ts'
import { now as businessNow } from '../time/tz.ts'

/**
 * Jobs that the customer brings to a shop: the planned drop-off, and what was recorded since. Jobs in the field have
 * none of it. Who may correct a time is decided in the database, too: backend/schema/procedures/job-shop-mark.sql.
 */

export interface DropoffJob {
  locationType?: string | null
  status?: string | null
  date?: Date | string | null
  time?: string | null
  allDay?: boolean | null
  dropoffDate?: Date | string | null
  dropoffTime?: string | null
  droppedOffAt?: string | null
  pickedUpAt?: string | null
}

function dayOf(value: Date | string | null | undefined): Day | null {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : dayOfDate(value)
  const day = value?.slice(0, 10)
  return isDay(day) ? day : null
}

const isShopJob = (job: DropoffJob) => job.locationType === 'shop'

export interface PlannedDropoff {
  date: Day
  time: string | null
  /** False when the vehicle simply comes at the job's start. */
  own: boolean
}

export function scheduled(job: DropoffJob): PlannedDropoff | null {
  if (!isShopJob(job)) return null
  const planned = dayOf(job.dropoffDate)
  if (planned) return { date: planned, time: job.dropoffTime || null, own: true }
  const date = dayOf(job.date)
  return date ? { date, time: (!job.allDay && job.time) || null, own: false } : null
}

/** The short text on a job card; only a drop-off apart from the job's start is worth one. */
export function chip(job: DropoffJob, fmtTime: (label: string) => string = (label) => label): string {
  const planned = scheduled(job)
  if (!planned?.own || !planned.time) return ''
  const jobDay = dayOf(job.date)
  const weekday = jobDay && jobDay !== planned.date ? `${WEEKDAYS[weekdayOf(planned.date)]?.slice(0, 3)} ` : ''
  return `Drop-off ${weekday}${fmtTime(planned.time)}`
}

export interface DropoffContext {
  isManager?: boolean
  noTexts?: boolean
  hasPhone?: boolean
}

/** Which steps the job offers now. */
export function actions(job: DropoffJob, ctx: DropoffContext = {}) {
  const offered = isShopJob(job) && job.status !== 'Cancelled'
  const here = offered && !job.pickedUpAt
  return {
    drop: offered && !job.droppedOffAt,
    pick: here,
    ready: here && job.status === 'Completed' && !ctx.noTexts && Boolean(ctx.hasPhone),
    canCorrect: offered && Boolean(ctx.isManager),
  }
}

export interface RecordedStep {
  key: 'dropped_off' | 'picked_up'
  label: string
}

/** What was recorded, in the business's time; the day is named unless it is today. */
export function rows(job: DropoffJob, tz: string, now: Date | number = Date.now()): RecordedStep[] {
  if (!isShopJob(job)) return []
  const today = businessNow(tz, now).day
  const stamp = (at: string | null | undefined) => {
    const instant = at ? Date.parse(at) : Number.NaN
    if (Number.isNaN(instant)) return null
    const { day, minutes } = businessNow(tz, instant)
    return day === today ? labelOf(minutes) : `${shortDayLabel(day)}, ${labelOf(minutes)}`
  }
  const dropped = stamp(job.droppedOffAt)
  const picked = stamp(job.pickedUpAt)
  const steps: RecordedStep[] = []
  if (dropped) steps.push({ key: 'dropped_off', label: `Dropped off ${dropped}` })
  if (picked) steps.push({ key: 'picked_up', label: `Picked up ${picked}` })
  return steps
}
