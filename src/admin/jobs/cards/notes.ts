import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'

export function notesCard(job: JobRecord): TemplateResult | typeof nothing {
  if (!job.notes.trim()) return nothing
  return html`<section class="card jp-card" aria-label="Notes">
    <h3 class="card-title">Notes</h3>
    <p class="jp-notes">${job.notes.trim()}</p>
  </section>`
}
