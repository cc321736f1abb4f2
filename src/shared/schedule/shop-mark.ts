import { writeJob } from '../business/jobs.ts'
import type { Db } from '../platform/client.ts'
import type { DropoffJob, RecordedStep } from '../rules/jobs/dropoff.ts'

export type Step = RecordedStep['key']

export interface ShopJob extends DropoffJob {
  id: string
  jobNumber?: string
}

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
  const data = await writeJob(job.id, async () => {
    const { data, error } = await db.rpc('job_shop_mark', { p_job: job.id, p_step: step, ...change })
    if (error) throw new Error(error.message || 'Couldn’t save the time.')
    return data
  })
  const answer = (data ?? {}) as { dropped_off_at?: string | null; picked_up_at?: string | null }
  if ('dropped_off_at' in answer) job.droppedOffAt = answer.dropped_off_at
  if ('picked_up_at' in answer) job.pickedUpAt = answer.picked_up_at
}
