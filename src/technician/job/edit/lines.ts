import { jobLine, type LogLine } from '../../../shared/business/activity-log.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'

/** What the job's activity says of a change: each field on a line of its own. */
export const changeLines = (job: JobRecord, changes: readonly (string | false | null)[]): LogLine[] =>
  changes.flatMap((change) => (change ? jobLine(job, `Field changed — ${change}`) : []))
