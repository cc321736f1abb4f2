import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { screens } from '../screens.ts'
import { completeJob, inspectionGate, startJob } from './run.ts'

/** Start or complete, once the inspection that has to come before is done or can be done. */
export function nextStep(job: JobRecord): TemplateResult | typeof nothing {
  const { start, complete } = inspectionGate(job)
  if (job.status === 'Confirmed') return button(job, 'Start Job', start === 'ok' ? null : 'before', startJob)
  if (job.status === 'In Progress') return button(job, 'Complete Job', complete === 'ok' ? null : 'after', completeJob)
  return nothing
}

/** The next button stands where the last one was: a glove that taps twice means one step. */
const REST_MS = 1500
let isResting = false

function rest(): void {
  isResting = true
  setTimeout(() => {
    isResting = false
    changed()
  }, REST_MS)
}

function button(
  job: JobRecord,
  label: string,
  missing: 'before' | 'after' | null,
  step: (job: JobRecord) => Promise<void>,
): TemplateResult | typeof nothing {
  const { openInspection } = screens
  if (missing && !openInspection) return nothing
  const take = () => {
    rest()
    void step(job)
  }
  const press = () => (missing ? openInspection?.(job.id, missing, take) : take())
  return html`<button type="button" class="btn btn-primary dj-whole" ?disabled=${isResting} @click=${press}>${label}</button>`
}
