import type { JobRecord } from '../../shared/business/records/job.ts'

/** Whether the job page shows this job. */
export const isShown = (job: JobRecord) => document.querySelector(`[data-extras-of="${job.id}"]`) !== null
