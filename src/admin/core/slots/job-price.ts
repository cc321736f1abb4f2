import type { TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'

type DrawPrice = (job: JobRecord) => TemplateResult

let draw: DrawPrice | undefined

/** The money area draws on the job page what a job comes to, with what can be done about its price. */
export function provideJobPrice(drawPrice: DrawPrice): void {
  draw = drawPrice
}

export const jobPrice = (job: JobRecord) => draw?.(job)
