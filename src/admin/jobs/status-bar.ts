/*
 * Draws a job's progress as a row of step buttons, or as a cancelled badge with a Restore button,
 * and words the questions that come before some changes. The look follows from job.status alone,
 * by way of stepState. A press leads to choose or restore, and both end in updateJobStatus, as
 * does cancelJob, which is called from elsewhere. Each passes on the status that the person saw,
 * so that the change is made from that status and no other.
 */
import './status-bar.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { formatAgendaDate } from '../../shared/business/formats.ts'
import { isToCome, jobTime } from '../../shared/business/job-view.ts'
import { fmtText } from '../../shared/business/money.ts'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { stepState } from '../../shared/rules/jobs/job.ts'
import { type JobStatus, statusLabel, statusSlug } from '../../shared/rules/jobs/job-status.ts'
import { moneyLeftOn } from '../../shared/rules/money/job-balance.ts'
import { focusNext } from '../../shared/ui/layers/focus.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { whyNoConfirmation } from './job-mail.ts'
import { updateJobStatus } from './status-change.ts'

/** How far a job is, and the way to every other step. */
export function statusBar(job: JobRecord): TemplateResult {
  const { cancelled, steps } = stepState(job.status)
  // Without this right the steps still show how far the job is, but disabled, and a cancelled job
  // has no Restore button.
  const mayChange = canDo('jobs', 'update')
  if (cancelled) {
    return html`<div class="sb sb-cancelled badge-cancelled" id="jd-status">
      ${icon('x', 'sm')}<span>Cancelled</span>
      ${mayChange ? html`<button type="button" class="btn" id="jd-restore" @click=${() => restore(job)}>Restore</button>` : nothing}
    </div>`
  }
  return html`<div class="sb" id="jd-status" role="group" aria-label="Job status">
    ${steps.map(
      ({ status, state }) => html`<button
        type="button"
        class="sb-step sb-${state} badge-${statusSlug(status)}"
        data-status=${status}
        aria-pressed=${String(state === 'current')}
        ?disabled=${!mayChange}
        @click=${() => choose(job, status)}
      >
        ${state === 'done' ? icon('check', 'sm') : nothing}<span>${statusLabel(status)}</span>
      </button>`,
    )}
  </div>`
}

async function choose(job: JobRecord, status: JobStatus): Promise<void> {
  // Read before the question opens: the job may move on while it is being answered, and
  // updateJobStatus needs the status that was on the screen.
  const from = job.status
  if (status === from || (status === 'Confirmed' && !(await mayTellCustomer(job)))) return
  await updateJobStatus(job.id, from, status)
}

/**
 * Resolves to whether the person goes ahead. A job that is still to come, with nothing against the
 * mail, reads "The customer gets a confirmation email."; one that is not to come reads "You pick
 * the day next. The customer then gets a confirmation email."
 */
function mayTellCustomer(job: JobRecord): Promise<boolean> {
  const reason = whyNoConfirmation(job)
  const isTimed = isToCome(job)
  const mail = `The customer ${isTimed ? '' : 'then '}gets a confirmation email.`
  return TovrenaEditSheet.confirm({
    title: `Mark job #${job.jobNumber} as Scheduled?`,
    message: `${isTimed ? '' : 'You pick the day next. '}${reason ? `No confirmation email: ${reason}` : mail}`,
    confirmLabel: 'Mark as Scheduled',
  })
}

function restore(job: JobRecord): void {
  // A restored job starts again as a quote, whatever step it had reached before it was cancelled.
  void updateJobStatus(job.id, job.status, 'Quote')
  focusNext('#jd-status [data-status="Quote"]')
}

export async function cancelJob(job: JobRecord): Promise<void> {
  const from = job.status
  // What is left to pay is told only to those who may see payments. For the others this is empty,
  // and the filter below drops it, so the message has no loose space at its end.
  const paid = canDo('payments', 'view') ? moneyLeftOn(job, fmtText) : ''
  const isSure = await TovrenaEditSheet.confirm({
    title: `Cancel job #${job.jobNumber}?`,
    message: ['You can restore it later.', paid].filter(Boolean).join(' '),
    confirmLabel: 'Cancel job',
    cancelLabel: 'Keep job',
    danger: true,
  })
  if (!isSure) return
  void updateJobStatus(job.id, from, 'Cancelled')
  focusNext('#jd-restore')
}

export function statusLine(job: JobRecord): string {
  if (job.undated) return 'Not scheduled yet'
  // Statuses without wording of their own, such as Confirmed, fall back to "Scheduled for ". Where
  // the time is empty, the filter leaves the date alone, without a dot after it.
  const lead = { Cancelled: 'Was scheduled for ', Completed: 'Service date: ' }[job.status] ?? 'Scheduled for '
  return lead + [formatAgendaDate(job.date), jobTime(job)].filter(Boolean).join(' · ')
}
