import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { card } from '../../../shared/ui/card.ts'

export function notesCard(job: JobRecord): TemplateResult | typeof nothing {
  if (!job.notes.trim()) return nothing
  return card({ title: 'Notes', level: 3 }, html`<p class="jp-notes">${job.notes.trim()}</p>`)
}
