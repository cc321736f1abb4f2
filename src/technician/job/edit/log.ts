import { logJobActivity } from '../../../shared/business/activity-log.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'

/** Tells the job's activity what was changed, each field on a line of its own. Only for what is stored. */
export function logChanges(job: JobRecord, changes: readonly (string | false | null)[]): void {
  for (const change of changes) if (change) logJobActivity(job, `Field changed — ${change}`)
}
