/*
 * Offers two ways to a changed job: a folded card whose rows open the edit sheets through
 * `screens`, and a button whose sheet sends a written wish to the backend. The card needs
 * `openEdit` to be installed first; the button works without it.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../shared/business/backend.ts'
import { once } from '../../shared/business/once.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { screens } from '../screens.ts'

const ENTRIES = [
  ['service', 'Edit Service'],
  ['price', 'Edit Price'],
  ['customer', 'Edit Customer'],
  ['people', 'Reassign Technician'],
  ['date', 'Edit Date/Time'],
] as const

/** For people who may change the job. Folded: most visits need none of it. */
export function editCard({ id }: JobRecord): TemplateResult | typeof nothing {
  // Read at each render, so the card stays away for as long as nobody has installed `openEdit`.
  const { openEdit } = screens
  if (!openEdit) return nothing
  return html`<details class="card dj-fold" id="dj-edit-section">
    <summary id="dj-edit-collapsible-header"><h2 class="card-title">Edit Job</h2>${icon('chev')}</summary>
    ${rows(ENTRIES.map(([what, title]) => row({ title, onOpen: () => openEdit(id, what) })))}
  </details>`
}

/** Everybody else asks for the change. */
export const requestButton = (job: JobRecord) =>
  html`<button type="button" class="btn btn-block" id="dj-request-adjustment-btn" @click=${() => openRequest(job)}>
    Request Adjustment
  </button>`

function openRequest(job: JobRecord): void {
  let wish = ''
  TovrenaEditSheet.open({
    title: 'Request Adjustment',
    saveLabel: 'Send',
    busyLabel: 'Sending…',
    initialFocus: 'textarea',
    body: TovrenaEditSheet.field({
      id: 'dj-request',
      label: 'What should your manager change?',
      tag: 'textarea',
      attrs: { maxlength: 1000 },
      onInput: (value) => {
        // Trimmed here, so that a wish of spaces alone is empty and fails `validate`.
        wish = value.trim()
      },
    }),
    validate: () => ({ 'dj-request': wish ? '' : 'Say what should change.' }),
    onSave: async () => {
      // Serves twice: as part of the key for `once`, and as the arguments of the call, which get
      // `p_id` on top.
      const call = { p_job: job.id, p_wish: wish }
      await once(['job_request_change', call], async (p_id) => {
        // Without `throwOnError` a refused call would only return its error, and the success toast
        // would still appear.
        await db.rpc('job_request_change', { ...call, p_id }).throwOnError()
      })
      showToast('Adjustment request sent to manager.', 'success')
    },
  })
}
