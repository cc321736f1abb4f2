import type { JobRecord } from '../business/records/job.ts'
import type { RowChange } from '../platform/database.ts'
import { dropoffColumns, type ScheduleState, scheduleColumns } from '../rules/jobs/schedule.ts'

type PlannedJob = Pick<JobRecord, 'status' | 'plannedMinutes'>

/**
 * What the schedule editor writes, and how the activity tells it; null when nothing was changed. The plan and the
 * drop-off are each written whole or not at all, so that their parts fit together.
 */
export function scheduleChange(
  job: PlannedJob,
  before: ScheduleState,
  after: ScheduleState,
): { columns: RowChange<'jobs'>; line: string } | null {
  const plan = planColumns(job, after)
  const dropoff = dropoffColumns(after)
  const isMoved = !isEqual(plan, planColumns(job, before))
  const hasOtherDropoff = Boolean(after.shop) && !isEqual(dropoff, dropoffColumns(before))
  if (!isMoved && !hasOtherDropoff) return null
  const when = `Schedule changed to ${plan.service_date} ${plan.service_time ?? '(all day)'}`
  return {
    columns: { ...(isMoved && plan), ...(hasOtherDropoff && dropoff) },
    line: hasOtherDropoff ? `${when}; drop-off ${textOf(dropoff)}` : when,
  }
}

function planColumns({ status, plannedMinutes }: PlannedJob, state: ScheduleState) {
  const { start_time, end_time, ...plan } = scheduleColumns(state, plannedMinutes !== null)
  // Once work began, these say when it was really done.
  const isPlan = status !== 'In Progress' && status !== 'Completed'
  return { ...plan, ...(isPlan && { start_time, end_time }) }
}

const textOf = ({ dropoff_date: day, dropoff_time: time }: ReturnType<typeof dropoffColumns>) =>
  day ? [day, time].filter(Boolean).join(' ') : 'same as start'

const isEqual = (a: object, b: object) => JSON.stringify(a) === JSON.stringify(b)
