import { isToCome } from '../../shared/business/job-view.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { rest } from '../../shared/business/rest.ts'
import { findJob } from '../../shared/business/store.ts'
import { gate, type Phase } from '../../shared/rules/jobs/inspect.ts'
import type { JobStatus } from '../../shared/rules/jobs/job-status.ts'
import { moneyLeftOn } from '../../shared/rules/money/job-balance.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { announce } from '../../shared/ui/layers/announce.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../format.ts'
import { keptText } from '../kept-text.ts'
import { loadJob } from '../load.ts'
import { screens } from '../screens.ts'
import { type Outcome, type StatusStep, send } from '../unsent.ts'
import { photosOf } from './photos.ts'

/** The steps that a job takes on site. They apply at once, also without a signal. */

/** Makes a quote a job that can be started, for people who may agree on it. It needs a time to come first. */
export async function schedule(quote: JobRecord): Promise<void> {
  const { id, jobNumber, undated } = quote
  if (!isToCome(quote)) {
    if (!undated) showToast('Its time has passed. Pick the day and time.')
    return screens.openEdit?.(id, 'date')
  }
  const sure = await TovrenaEditSheet.confirm({
    title: `Schedule job #${jobNumber}?`,
    message: 'It is still a quote. Once it is scheduled it can be started.',
    confirmLabel: 'Schedule job',
  })
  const job = findJob(id)
  if (sure && job && isStill(job, 'Quote')) await moveTo(job, 'Confirmed', { to_confirm: newId() }, 'Job scheduled')
}

/** Starts the job, once the inspection that the business asks for is done. */
export async function start(job: JobRecord): Promise<void> {
  rest()
  if (!(await inspectionsKnown(job))) return
  if (inspectionGate(job).start === 'before') screens.openInspection?.(job.id, 'before', () => startNow(job))
  else await startNow(job)
}

/** The same for completing it. A job that was started without an inspection needs its photos instead. */
export async function complete(job: JobRecord): Promise<void> {
  rest()
  if (!(await inspectionsKnown(job))) return
  const missing = inspectionGate(job).complete
  if (missing === 'legacy') await askForPhoto(photosOf(job.id, 'before').length ? 'after' : 'before')
  else if (missing === 'after') screens.openInspection?.(job.id, 'after', () => completeNow(job))
  else await completeNow(job)
}

async function startNow(job: JobRecord): Promise<void> {
  if (!isStill(job, 'Confirmed')) return
  const outcome = await moveTo(job, 'In Progress', { start_time: new Date().toISOString() })
  // Others see it from the buttons.
  if (outcome === 'stored') announce('Job started')
}

async function completeNow(job: JobRecord): Promise<void> {
  if (!isStill(job, 'In Progress')) return
  const completing = moveTo(job, 'Completed', { end_time: new Date().toISOString() }, 'Job marked as completed')
  if (isInspected(job, 'after')) void sendInspectionReport(job)
  await completing
}

export async function cancel(asked: JobRecord): Promise<void> {
  const { id, jobNumber, customer, status } = asked
  const sure = await TovrenaEditSheet.confirm({
    title: `Cancel job #${jobNumber}?`,
    message: [`${customer.name}'s job will be cancelled. This cannot be undone.`, moneyLeftOn(asked, formatCurrency)]
      .filter(Boolean)
      .join(' '),
    confirmLabel: 'Cancel job',
    cancelLabel: 'Keep job',
    danger: true,
  })
  const job = findJob(id)
  if (sure && job && isStill(job, status)) await moveTo(job, 'Cancelled', {}, 'Job cancelled')
}

/** An inspection or a question takes its time, and somebody else may be faster. */
function isStill({ jobNumber, status }: JobRecord, expected: string): boolean {
  if (status !== expected) showToast(`Job #${jobNumber} is ${status} now.`, 'error')
  return status === expected
}

async function moveTo(
  job: JobRecord,
  to: JobStatus,
  more: Pick<StatusStep, 'start_time' | 'end_time' | 'to_confirm'>,
  done?: string,
): Promise<Outcome> {
  const from = job.status
  rest()
  const outcome = await send({
    kind: 'status',
    id: newId(),
    jobId: job.id,
    from,
    to,
    ...more,
    log: `Status changed — ${from} → ${to}`,
  })
  if (outcome === 'kept') showToast(keptText('Status saved locally — sync will retry later.'), 'error')
  else if (outcome === 'stored' && done) showToast(done, 'success')
  return outcome
}

const NOT_SENT = 'Inspection report not sent — no connection.'

async function sendInspectionReport({ id }: JobRecord): Promise<void> {
  const outcome = await send({ kind: 'report', id: newId(), jobId: id })
  const isOffline = globalThis.navigator?.onLine === false
  if (outcome === 'kept')
    showToast(isOffline ? NOT_SENT : 'No answer. The inspection report may have been sent.', 'error')
}

async function askForPhoto(phase: Phase): Promise<void> {
  const add = await TovrenaEditSheet.confirm({
    title: `Please add at least 1 ${phase} photo before completing this job.`,
    confirmLabel: 'Add Photo',
    cancelLabel: 'Not now',
  })
  if (!add) return
  const input = document.getElementById(`photo-input-${phase}`)
  // The boxes stand far below, and whoever took a photo looks for it.
  input?.closest('.card')?.scrollIntoView({ block: 'center' })
  input?.click()
}

/** Start and Complete never act on a guess. */
export async function inspectionsKnown({ id, inspections }: JobRecord): Promise<boolean> {
  if (inspections) return true
  try {
    return Boolean((await loadJob(id)).inspections)
  } catch (error) {
    console.warn('[inspections] not available:', error)
    showToast("Couldn't load this job's inspections. Check the connection and try again.", 'error')
    return false
  }
}

const isInspected = ({ inspections }: JobRecord, phase: Phase) =>
  Boolean(inspections?.some((each) => each.phase === phase && each.completed_at))

/** Which inspection has to come before the job's next step. */
export function inspectionGate(job: JobRecord) {
  const state = {
    status: job.status,
    hasBefore: isInspected(job, 'before'),
    hasAfter: isInspected(job, 'after'),
    legacyBefore: photosOf(job.id, 'before').length,
    legacyAfter: photosOf(job.id, 'after').length,
  }
  return gate(state, currentPrefs.job.require_inspections)
}

/** Started without an inspection, such as from the office: photos take its place. */
export const needsPhotos = (job: JobRecord) =>
  currentPrefs.job.require_inspections &&
  job.status === 'In Progress' &&
  job.inspections !== undefined &&
  !isInspected(job, 'before')
