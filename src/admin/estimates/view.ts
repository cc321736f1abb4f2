import './estimates.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { findEstimate, readEstimate } from '../../shared/business/estimates.ts'
import { refreshJob } from '../../shared/business/jobs.ts'
import { canDo, mayDo } from '../../shared/business/person.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import { screens } from '../../shared/business/screens.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { failureText, messageOf } from '../../shared/platform/rows.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { actionsFor } from './actions.ts'
import { convertEstimate } from './convert.ts'
import { details } from './details.ts'
import { openEditor } from './editor.ts'
import { openSend } from './send-sheet.ts'

let open: { id: string; close: () => void } | null = null

/** One estimate: what it offers, what became of it, and what can be done with it now. */
export async function openEstimate(id: string): Promise<void> {
  if (open?.id === id) return
  const reading = readNow(id)
  reading.catch((error) => console.warn('[estimates] not read:', error))
  try {
    show(findEstimate(id) ?? (await reading))
  } catch (error) {
    showToast(`The estimate could not be opened. ${messageOf(error)}`, 'error')
  }
}

/** The customer may have answered since everything was loaded, which makes a job as well. */
async function readNow(id: string): Promise<ProposalRecord> {
  const estimate = await readEstimate(id)
  const { convertedToJobId: jobId } = estimate
  if (jobId && !findJob(jobId)) refreshJob(jobId)
  return estimate
}

function show(estimate: ProposalRecord): void {
  open?.close()
  const sheet = TovrenaEditSheet.open({
    title: `Estimate ${estimate.proposalNumber}`,
    className: 'est-view',
    isDirty: () => false,
    body: () => details(estimate),
    foot: () => buttons(estimate),
    onClose: () => {
      stop()
      open = null
    },
  })
  const stop = onChange(() => sheet.redraw())
  open = { id: estimate.id, close: () => sheet.close() }
}

function buttons(estimate: ProposalRecord): TemplateResult {
  const person = {
    mayChange: canDo('proposals', 'update'),
    mayConvert: mayDo(estimate.row.customer_id ? 'convertEstimate' : 'convertEstimateOfNewCustomer'),
    maySend: mayDo('sendEstimate'),
  }
  const may = actionsFor(estimate.row, person)
  const job = findJob(estimate.convertedToJobId)
  const button = (label: string, press: () => unknown, className = '') =>
    html`<button
      type="button"
      class="btn ${className}"
      @click=${busyClick(press)}
    >
      ${label}
    </button>`
  return html`
    ${may.edit ? button('Edit', () => openEditor(estimate)) : nothing}
    ${may.convert ? button('Convert to Job', () => convert(estimate)) : nothing}
    ${may.send ? button(estimate.row.sent_at ? 'Resend' : 'Send', () => openSend(estimate.id), 'btn-primary') : nothing}
    ${job ? button(`Open Job #${job.jobNumber}`, () => leaveFor(job.id), 'btn-primary') : nothing}
  `
}

function leaveFor(jobId: string): void {
  open?.close()
  // Who sees only their own jobs may have made one for somebody else.
  if (findJob(jobId)) screens.openJob?.(jobId)
}

async function convert(estimate: ProposalRecord): Promise<void> {
  // The answer may come while the question stands there.
  const isDeclined = estimate.row.status === 'Declined'
  const sure = await TovrenaEditSheet.confirm({
    title: 'Convert to job?',
    message: `Convert this proposal into a new Job for ${estimate.customer.name}?`,
    confirmLabel: 'Convert',
  })
  if (!sure) return
  try {
    const { job, wasDone } = await convertEstimate(estimate, isDeclined)
    if (!job) return showToast('The proposal is a job now. Reload to see it.', 'success')
    const said = estimate.row.accepted_at
      ? 'The customer approved this estimate online, so its job was already created.'
      : `${wasDone ? 'This proposal has already been' : 'Proposal'} converted to Job #${job.jobNumber}.`
    showToast(said, 'success')
    leaveFor(job.id)
  } catch (error) {
    showToast(failureText('The proposal was not converted.', error), 'error')
  }
}
