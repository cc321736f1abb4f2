/*
 * Draws a status as a badge, and for a job as a button that hands the job's id to the picker in
 * `screens`. Both take the class from the status slug and the text from its label, so they look
 * alike.
 */
import './status-badge.css'
import { html, type TemplateResult } from 'lit-html'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { screens } from '../../../shared/business/screens.ts'
import { statusLabel, statusSlug } from '../../../shared/rules/jobs/job-status.ts'
import { icon } from '../../../shared/ui/page/icons.ts'

export function statusBadge(status: string): TemplateResult {
  return html`<span class="badge badge-${statusSlug(status)}">${statusLabel(status)}</span>`
}

/** The badge of a job; for people who may change the status it opens the choice. */
export function statusButton(job: Pick<JobRecord, 'id' | 'status' | 'jobNumber'>): TemplateResult {
  // The picker is optional, so until one is set the badge stays plain text, even for people with
  // the right.
  if (!screens.openStatusPicker || !canDo('jobs', 'update')) return statusBadge(job.status)
  // Stopping the event keeps click handlers on surrounding elements from reacting too.
  return html`<button
    type="button"
    class="badge badge-${statusSlug(job.status)} status-button"
    data-status-of=${job.id}
    aria-haspopup="dialog"
    aria-label="Status of job #${job.jobNumber}: ${statusLabel(job.status)}. Change"
    @click=${(event: Event) => {
      event.stopPropagation()
      screens.openStatusPicker?.(job.id)
    }}
  >
    ${statusLabel(job.status)}${icon('chev', 'sm')}
  </button>`
}
