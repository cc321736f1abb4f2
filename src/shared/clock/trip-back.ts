import { db } from '../business/backend.ts'
import { hasTime, jobPlace } from '../business/job-view.ts'
import { jobsFromRows } from '../business/jobs.ts'
import { myEmployee } from '../business/person.ts'
import { readJobsBetween } from '../business/reads.ts'
import type { JobRecord } from '../business/records/job.ts'
import { activeShops, JOBS } from '../business/store.ts'
import { pointOf } from '../rules/jobs/place.ts'
import { minutesOf } from '../rules/time/clock.ts'
import { type Day, dayOfDate, isWithin } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import * as TovrenaDriveReturn from '../schedule/drive-return.ts'

/** Tells of two jobs which came later, in milliseconds. */
type MomentOf = (job: JobRecord) => number

/** By the plan: a job without a time of day may be the last one as well, so it counts as that. */
export const plannedStart: MomentOf = (job) =>
  job.date.getTime() + ((hasTime(job) ? minutesOf(job.time) : null) ?? 24 * 60) * 60_000

/** The days of the business on which a shift began and ended. */
interface ShiftDays {
  first: Day
  last: Day
}

/** Notes the drive from the last job of the shift that just ended back to the main shop; nobody waits for it. */
export async function recordTripBack(momentOf: MomentOf, jobsAreHere: Promise<void>, began?: Date): Promise<void> {
  // The page may have been open since yesterday.
  const days = { first: TovrenaTZ.businessDay(null, began), last: TovrenaTZ.businessDay() }
  // Somebody may open it only to clock out.
  await jobsAreHere
  const person = myEmployee()
  const mainShop = activeShops().find((shop) => shop.is_main)
  if (!person || !mainShop) return
  const job = lastFieldJob(await jobsOf(days), person.id, days, momentOf)
  if (!job) return
  const { address } = jobPlace(job)
  await TovrenaDriveReturn.record({ db, mainShop, lastJob: { id: job.id, address, ...pointOf(job) } })
}

/** After midnight the phone has let go of what was completed and paid the evening before. */
async function jobsOf({ first, last }: ShiftDays): Promise<readonly JobRecord[]> {
  if (first === last) return JOBS
  const { rows, asked } = await readJobsBetween(first, last)
  return rows ? jobsFromRows(rows, asked) : JOBS
}

/** Of jobs at the same moment the later one in the list. */
export function lastFieldJob(
  jobs: readonly JobRecord[],
  employeeId: string,
  { first, last }: ShiftDays,
  momentOf: MomentOf,
  now = Date.now(),
): JobRecord | undefined {
  // A night ends before most jobs of its second day.
  const isToCome = (job: JobRecord) => first < last && job.status === 'Confirmed' && plannedStart(job) > now
  return jobs
    .filter(
      (job) =>
        job.locationType === 'field' &&
        job.status !== 'Cancelled' &&
        !job.undated &&
        job.assignedEmployeeIds.includes(employeeId) &&
        isWithin(dayOfDate(job.date), first, last) &&
        !isToCome(job),
    )
    .reduce<JobRecord | undefined>((last, job) => (last && momentOf(last) > momentOf(job) ? last : job), undefined)
}
