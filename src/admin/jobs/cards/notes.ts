/*
 * Shows the internal notes of the open job and saves what is typed in them. Typed text goes into
 * one shared `TypedNotes`, which writes it through `saveJobNotes`; `shownJob` tells it which job
 * is on screen. `notesCard` sets that when it draws another job, and `leaveNotes` has to be called
 * when the page is left.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { changeJob } from '../../../shared/business/jobs.ts'
import { canDo } from '../../../shared/business/person.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { findJob } from '../../../shared/business/store.ts'
import { TypedNotes } from '../../../shared/business/typed-notes.ts'
import { card } from '../../../shared/ui/lists/card.ts'

/** What the team tells each other about the job. The customer never sees it. */

let shownJob: string | null = null

const notes = new TypedNotes({
  table: 'jobs',
  save: saveJobNotes,
  nameOf: (id) => `job #${findJob(id)?.jobNumber ?? ''}`,
  isShown: (id) => id === shownJob,
})

export function notesCard(job: JobRecord): TemplateResult | typeof nothing {
  if (shownJob !== job.id) {
    // Set before flushing, so that `isShown` already answers for the new job.
    shownJob = job.id
    // What could not be saved before gets another try.
    notes.flush()
  }
  const mayWrite = canDo('jobs', 'update')
  // Whoever may only read gets no empty card; notes of nothing but spaces count as empty.
  if (!mayWrite && !job.notes.trim()) return nothing
  return card(
    {
      title: 'Notes',
      level: 3,
      actions: html`<span class="fld-help" role="status">${notes.stateOf(job.id)}</span>`,
    },
    html`<div class="fld">
      <textarea
        id="modal-notes"
        aria-label="Internal notes"
        placeholder="Add internal notes..."
        ?readonly=${!mayWrite}
        .value=${live(notes.textOf(job.id, job.notes))}
        @input=${(event: Event) => notes.type(job.id, (event.currentTarget as HTMLTextAreaElement).value, job.notes)}
        @blur=${notes.flush}
      ></textarea>
    </div>`,
  )
}

export function leaveNotes(): void {
  const left = shownJob
  // Cleared first, so that `isShown` is already false for this job while its notes are being left.
  shownJob = null
  if (left) notes.leave(left)
}

async function saveJobNotes(id: string, text: string): Promise<void> {
  const job = findJob(id)
  if (!job) throw new Error('The job does not exist any more, or you may not see it.')
  // Empty text is stored as null in the column but stays a string beside it, as `notesCard` trims
  // the notes.
  await changeJob(job, { columns: { notes: text || null } }, { notes: text })
}
