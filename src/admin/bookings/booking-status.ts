import { logActivity } from '../../shared/business/activity-log.ts'
import { db } from '../../shared/business/backend.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { changedRows, rowsOf } from '../../shared/platform/rows.ts'

/** Where a request stands. Other consoles are not heard of live, so what is stored counts. */

/** Brings the request up to date and refuses one that somebody has settled already. */
export async function checkPending(request: BookingRequest): Promise<void> {
  const [stored] = rowsOf(await db.from('bookings').select('status,job_id').eq('id', request.id))
  if (!stored) throw new Error('The request is gone, or you may not see it any more.')
  request.status = stored.status
  request.jobId = stored.job_id
  if (stored.status === 'Pending') return
  const job = stored.job_id && (await loadJob(stored.job_id).catch(() => null))
  throw new Error(job ? `It is already job #${job.jobNumber}.` : `It was already ${stored.status.toLowerCase()}.`)
}

export async function dismissBooking(request: BookingRequest): Promise<void> {
  await checkPending(request)
  if (request.jobId) throw new Error('It is already becoming a job. Finish that first, then cancel the job.')
  await changedRows(
    db
      .from('bookings')
      .update({ status: 'Dismissed' })
      .eq('id', request.id)
      .eq('status', 'Pending')
      .is('job_id', null)
      .select('id'),
  )
  request.status = 'Dismissed'
  const target = { id: request.id, ref: request.fullName }
  logActivity('booking', 'dismissed', target, `Online booking request from ${request.fullName} dismissed`)
}
