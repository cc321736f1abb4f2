/*
 * Holds the two steps of a vehicle at the shop and writes their times through the `job_shop_mark`
 * call on the server.
 */
import { writeJob } from '../business/jobs.ts'
import { holds } from '../business/stored.ts'
import type { Db } from '../platform/client.ts'
import type { Row } from '../platform/database.ts'
import type { DropoffJob, RecordedStep } from '../rules/jobs/dropoff.ts'

export type Step = RecordedStep['key']

export interface ShopJob extends DropoffJob {
  id: string
  jobNumber?: string
}

/**
 * The keys go to the server as `p_step`; `field` is the property of the job that holds the time.
 */
export const STEPS = {
  dropped_off: { button: 'Dropped off', field: 'droppedOffAt', sheet: 'Edit drop-off time' },
  picked_up: { button: 'Picked up', field: 'pickedUpAt', sheet: 'Edit pickup time' },
} as const

/** Records a step now, at a given moment, or not at all. The job then shows what the server answers. */
export async function writeMark(
  db: Db,
  job: ShopJob,
  step: Step,
  change: { p_at?: string; p_clear?: boolean } = {},
): Promise<void> {
  const { field } = STEPS[step]
  const send = async () => {
    const { data } = await db.rpc('job_shop_mark', { p_job: job.id, p_step: step, ...change }).throwOnError()
    const { dropped_off_at, picked_up_at } = data as Pick<Row<'jobs'>, 'dropped_off_at' | 'picked_up_at'>
    return { droppedOffAt: dropped_off_at, pickedUpAt: picked_up_at }
  }
  // Undefined means now, null means cleared, and `p_clear` outweighs `p_at`. So `{}` is met by any
  // recorded time, but `{ p_clear: true }` only by an empty one.
  const at = change.p_clear ? null : change.p_at
  const isMarked = (now: ShopJob) => (at === undefined ? Boolean(now[field]) : holds(now, { [field]: at }))
  const { droppedOffAt, pickedUpAt } = await writeJob(job.id, send, (now) => (now && isMarked(now) ? now : undefined))
  // Changes the caller's object in place, with both times whichever step was sent. If the write
  // throws, the job stays as it was.
  Object.assign(job, { droppedOffAt, pickedUpAt })
}
