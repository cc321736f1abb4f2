import { db } from '../business/backend.ts'
import { hasTime, jobPlace } from '../business/job-view.ts'
import { myEmployee } from '../business/person.ts'
import type { JobRecord } from '../business/records/job.ts'
import { activeShops, JOBS } from '../business/store.ts'
import { pointOf } from '../rules/jobs/place.ts'
import { minutesOf } from '../rules/time/clock.ts'
import { type Day, dayOfDate } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import * as TovrenaDriveReturn from '../schedule/drive-return.ts'

/** Tells of two jobs which came later. */
type MomentOf = (job: JobRecord) => number

/** By the plan: a job without a time of day may be the last one as well, so it counts as that. */
export const plannedStart: MomentOf = (job) => (hasTime(job) ? minutesOf(job.time) : null) ?? Number.POSITIVE_INFINITY

/** Notes the drive from the person's last job back to the main shop; nobody waits for it. */
export async function recordTripBack(momentOf: MomentOf, jobsAreHere: Promise<void>): Promise<void> {
  // The page may have been open since yesterday.
  const day = TovrenaTZ.today()
  // Somebody may open it only to clock out.
  await jobsAreHere
  const person = myEmployee()
  const mainShop = activeShops().find((shop) => shop.is_main)
  const job = person && lastFieldJob(JOBS, person.id, day, momentOf)
  if (!mainShop || !job) return
  const { address } = jobPlace(job)
  await TovrenaDriveReturn.record({ db, mainShop, lastJob: { id: job.id, address, ...pointOf(job) } })
}

/** Of jobs at the same moment the later one in the list. */
export function lastFieldJob(
  jobs: readonly JobRecord[],
  employeeId: string,
  day: Day,
  momentOf: MomentOf,
): JobRecord | undefined {
  return jobs
    .filter(
      (job) =>
        job.locationType === 'field' &&
        job.status !== 'Cancelled' &&
        !job.undated &&
        job.assignedEmployeeIds.includes(employeeId) &&
        dayOfDate(job.date) === day,
    )
    .reduce<JobRecord | undefined>((last, job) => (last && momentOf(last) > momentOf(job) ? last : job), undefined)
}
