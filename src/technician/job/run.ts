import { currentPrefs } from '../../shared/business/preferences.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { gate } from '../../shared/rules/inspect.ts'
import type { JobStatus } from '../../shared/rules/job-status.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { type StatusStep, send } from '../unsent.ts'

/** The steps that a job takes on site. They apply at once, also without a signal. */

export const startJob = (job: JobRecord) => moveTo(job, 'In Progress', { start_time: new Date().toISOString() })

export async function completeJob(job: JobRecord): Promise<void> {
  const sending = moveTo(job, 'Completed', { end_time: new Date().toISOString() })
  showToast('Job marked as completed', 'success')
  await sending
}

async function moveTo(
  job: JobRecord,
  to: JobStatus,
  moment: Pick<StatusStep, 'start_time' | 'end_time'>,
): Promise<void> {
  const from = job.status
  const outcome = await send({
    kind: 'status',
    id: crypto.randomUUID(),
    jobId: job.id,
    from,
    to,
    ...moment,
    log: `Status changed — ${from} → ${to}`,
  })
  if (outcome === 'kept') showToast('Status saved locally — sync will retry later.', 'error')
}

/** Which inspection has to come before the job's next step. */
export function inspectionGate(job: JobRecord) {
  const isDone = (phase: string) => Boolean(job.inspections?.some((each) => each.phase === phase && each.completed_at))
  const state = {
    status: job.status,
    hasBefore: isDone('before'),
    hasAfter: isDone('after'),
    legacyBefore: 0,
    legacyAfter: 0,
  }
  return gate(state, currentPrefs.job.require_inspections)
}
