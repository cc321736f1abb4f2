import { db } from '../../shared/business/backend.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import type { BookingRequest } from '../../shared/business/records/booking.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import { callFunction } from '../../shared/platform/server-functions.ts'
import { type BookingDeposit, depositOf } from './booking-deposit.ts'

/** Where a request stands. Somebody may just have been faster, so what is stored counts. */

/** Brings the request up to date and refuses one that somebody has settled already. */
export async function checkPending(request: BookingRequest): Promise<void> {
  const [stored] = rowsOf(await db.from('bookings').select('status,job_id').eq('id', request.id))
  if (!stored) throw new Error('The request is gone, or you may not see it any more.')
  request.status = stored.status
  request.jobId = stored.job_id
  if (stored.status === 'Pending') return
  const job = stored.job_id && (await loadJob(stored.job_id).catch(() => null))
  throw new Error(
    `This booking ${job ? `is already job #${job.jobNumber}` : `was already ${stored.status.toLowerCase()}`}.`,
  )
}

/** `jobId` is the job that the request becomes, if it does. */
export async function readDeposit(request: BookingRequest, jobId: string | null): Promise<BookingDeposit> {
  if (!request.giftRedemptionId) return depositOf(request, null, jobId)
  const [redeemed, returned] = await Promise.all([
    db.from('gift_card_redemptions').select('amount,kind,place,job_id').eq('id', request.giftRedemptionId),
    db.from('gift_card_redemptions').select('id').eq('returned_redemption_id', request.giftRedemptionId),
  ])
  const [redemption] = rowsOf(redeemed)
  return depositOf(request, redemption ? { ...redemption, returned: rowsOf(returned).length > 0 } : null, jobId)
}

/** The server gives the deposit back as well, once, however often it is asked. */
export async function dismissBooking(request: BookingRequest): Promise<void> {
  try {
    const options = { fallback: 'No answer. Try again.', signedIn: true }
    await callFunction(db, 'dismiss-booking', { bookingId: request.id }, options)
  } catch (error) {
    // Only the answer may have been lost, or somebody was faster.
    await checkPending(request).catch(() => undefined)
    if (request.status !== 'Dismissed') throw error
  }
  request.status = 'Dismissed'
}
