import type { TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'

/** What a job comes to, with what can be done about its price. The money area draws it on the job page too. */
export const jobPrice: { draw?: (job: JobRecord) => TemplateResult } = {}
