/*
 * Opens a sheet with a card for each status, in the order of STATUSES, and changes the job to the
 * one that is pressed. The status is noted when the sheet opens and goes along with the choice to
 * updateJobStatus, which does the storing and tells the outcome.
 */
import './status-picker.css'
import { html, type TemplateResult } from 'lit-html'
import { canDo } from '../../shared/business/person.ts'
import { findJob } from '../../shared/business/store.ts'
import { type JobStatus, STATUSES, statusLabel, statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { type IconName, icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { updateJobStatus } from './status-change.ts'

const ABOUT: Record<JobStatus, { sign: IconName; text: string }> = {
  Quote: { sign: 'estimate', text: 'Quote sent or being prepared — not scheduled yet.' },
  Confirmed: { sign: 'calcheck', text: 'Job is scheduled.' },
  'In Progress': { sign: 'play', text: 'Technician is currently on site working.' },
  Completed: { sign: 'check', text: 'The work has been finished successfully.' },
  Cancelled: { sign: 'x', text: 'This job has been cancelled.' },
}

export function openStatusPicker(id: string): void {
  const job = findJob(id)
  // A job that is no longer in the store, or a person without the right to update, gets no sheet
  // at all.
  if (!job || !canDo('jobs', 'update')) return
  // Others may take the job further while this is open.
  const from = job.status
  const sheet = TovrenaEditSheet.open({
    title: 'Update Status',
    className: 'status-picker',
    body: html`<div class="stack-2">${STATUSES.map((status) => choice(status, status === from, pick))}</div>`,
  })
  // A press on a card is the whole act, so there is nothing left for a footer to save.
  sheet.setFooterHidden(true)

  // Hoisted, so the cards above can refer to it before `sheet` has a value; it reads `sheet` only
  // on a press.
  function pick(status: JobStatus): void {
    sheet.close()
    void updateJobStatus(id, from, status)
  }
}

/**
 * The card of the current status is disabled, as choosing it would change nothing.
 */
function choice(status: JobStatus, current: boolean, pick: (status: JobStatus) => void): TemplateResult {
  const { sign, text } = ABOUT[status]
  return html`<button
    type="button"
    class="es-card badge-${statusSlug(status)} status-choice"
    aria-current=${current}
    ?disabled=${current}
    @click=${() => pick(status)}
  >
    <span class="status-sign">${icon(sign)}</span>
    <span class="es-card-main">
      <span class="es-card-title">${statusLabel(status)}${current ? ' — Current' : ''}</span>
      <span class="es-card-sub">${text}</span>
    </span>
  </button>`
}
