/*
 * Draws one card with a row for the before inspection and one for the after inspection, each with
 * its state and a button that opens it. Jobs that go by photos get no card.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import type { JobRecord } from '../../shared/business/records/job.ts'
import type { Phase } from '../../shared/rules/jobs/inspect.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { formatTime } from '../format.ts'
import { isKeptHere } from '../inspection/kept.ts'
import { screens } from '../screens.ts'
import { inspectionsKnown, needsPhotos } from './run.ts'

/** How the vehicle was found and left. Jobs that were started without an inspection have photos instead. */
export function inspectionsCard(job: JobRecord): TemplateResult | typeof nothing {
  if (needsPhotos(job)) return nothing
  return card(
    { id: 'dj-inspections', title: 'Inspections' },
    rows([inspection(job, 'before'), inspection(job, 'after')]),
  )
}

/**
 * The draft on this phone is mentioned only while the job has no record of the phase; once there
 * is one, its state is shown instead.
 */
function inspection(job: JobRecord, phase: Phase): TemplateResult {
  const record = job.inspections?.find((each) => each.phase === phase)
  const name = phase === 'before' ? 'Before inspection' : 'After inspection'
  // The inspection opens only if inspectionsKnown says yes, so a press may lead nowhere.
  const open = async () => {
    if (await inspectionsKnown(job)) screens.openInspection?.(job.id, phase)
  }
  return row({
    id: `dj-insp-${phase}`,
    group: name,
    title: name,
    sub: record || !isKeptHere(job.id, phase) ? stateOf(record) : 'Draft · waits on this phone',
    actions:
      screens.openInspection &&
      html`<button type="button" class="btn btn-text" data-insp=${phase} @click=${open}>
        ${record?.completed_at ? 'View' : 'Open'}
      </button>`,
  })
}

/**
 * Only an explicit false adds that the customer was absent; a missing answer adds nothing.
 */
function stateOf(record: NonNullable<JobRecord['inspections']>[number] | undefined): TemplateResult | string {
  if (!record) return 'Not started'
  if (!record.completed_at) return 'Draft'
  const absent = record.customer_present === false ? ' · customer not present' : ''
  return html`<span class="tone-ok dj-done">Done</span> · ${formatTime(new Date(record.completed_at))}${absent}`
}
