import { db } from '../../shared/business/backend.ts'
import { hasTime, jobPlace } from '../../shared/business/job-view.ts'
import { myEmployee } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { activeShops, JOBS } from '../../shared/business/store.ts'
import { minutesOf } from '../../shared/rules/clock.ts'
import { type Day, dayOfDate } from '../../shared/rules/days.ts'
import { pointOf } from '../../shared/rules/place.ts'
import * as TovrenaTZ from '../../shared/rules/tz.ts'
import * as TovrenaDriveReturn from '../../shared/schedule/drive-return.ts'
import { adminDataReady } from '../core/deep-links.ts'

/** Notes the drive from the person's last job back to the main shop; nobody waits for it. */
export async function recordAdminTripBack(): Promise<void> {
  // The console may have been open since yesterday.
  const day = TovrenaTZ.today()
  // Somebody may open it only to clock out.
  await adminDataReady
  const person = myEmployee()
  const mainShop = activeShops().find((shop) => shop.is_main)
  const job = person && lastFieldJob(JOBS, person.id, day)
  if (!mainShop || !job) return
  const { address } = jobPlace(job)
  await TovrenaDriveReturn.record({
    db,
    mainShop,
    lastJob: { id: job.id, address, ...pointOf(job) },
  })
}

/** A job without a time of day may be the last one as well, so it counts as that. */
const startOf = (job: JobRecord) => (hasTime(job) ? minutesOf(job.time) : null) ?? Number.POSITIVE_INFINITY

/** Of jobs that start together the later one in the list. */
export function lastFieldJob(jobs: readonly JobRecord[], employeeId: string, day: Day): JobRecord | undefined {
  return jobs
    .filter(
      (job) =>
        job.locationType === 'field' &&
        job.status !== 'Cancelled' &&
        !job.undated &&
        job.assignedEmployeeIds.includes(employeeId) &&
        dayOfDate(job.date) === day,
    )
    .reduce<JobRecord | undefined>((last, job) => (last && startOf(last) > startOf(job) ? last : job), undefined)
}
