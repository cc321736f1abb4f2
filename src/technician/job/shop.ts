import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { recordedRows, stepButtons } from '../../shared/schedule/dropoff-block.ts'
import { shopJobOptions } from '../../shared/schedule/shop-job.ts'
import { card } from '../../shared/ui/lists/card.ts'

/** When the vehicle really came and went. */
export function shopCard(job: JobRecord): TemplateResult | typeof nothing {
  const recorded = recordedRows(shopJobOptions(job))
  return recorded === nothing ? nothing : card({ id: 'dj-shop-block', title: 'Drop-off & pickup' }, recorded)
}

/** `quietReady`: another button is the one to press next. */
export const shopSteps = (job: JobRecord, quietReady: boolean) =>
  html`<div id="dj-shop-actions">${stepButtons({ ...shopJobOptions(job), quietReady })}</div>`
