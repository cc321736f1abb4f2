import { randomUUID } from 'node:crypto'
import type { Call, ServerFunction } from './call.ts'
import { businessOf } from './lib/business.ts'
import { isRefusal } from './lib/once.ts'
import { callerWith } from './lib/people.ts'
import { rowOf } from './lib/rows.ts'
import { refundCard, requireSquare } from './lib/square.ts'

interface Booking {
  id: string
  business_id: string
  square_payment_id: string | null
  gift_card_redemption_id: string | null
}

/** Drops an online request and gives its deposit back. Safe to repeat. */
const dismiss: ServerFunction = async (call) => {
  const { db, body } = call
  const booking = await rowOf<Booking>(db, 'bookings', body.bookingId)
  const by = await callerWith(call, booking.business_id, 'manager')
  if (booking.square_payment_id || booking.gift_card_redemption_id) {
    await callerWith(call, booking.business_id, 'payments.update')
  }
  if (booking.square_payment_id) await requireSquare(db, await businessOf(db, booking.business_id))
  const own = randomUUID()
  const { rows } = await db.query<{ refund: string }>('select app.begin_dismissal($1, $2) as refund', [booking.id, own])
  try {
    await giveBackAndDismiss(call, booking, by.email, rows[0]?.refund)
  } catch (error) {
    // An earlier try may have given the money back.
    if (isRefusal(error) && rows[0]?.refund === own) await db.query('select app.stop_dismissal($1)', [booking.id])
    throw error
  }
  return {}
}

/** All or nothing: what the card processor refuses leaves the request and its gift card as they were. */
async function giveBackAndDismiss(call: Call, booking: Booking, by: string, refund: string | undefined): Promise<void> {
  await call.db.transaction(async (tx) => {
    const { rows } = await tx.query<{ card: number }>('select app.dismiss_booking($1, $2)::float as card', [
      booking.id,
      by,
    ])
    if (!rows[0]?.card) return
    const outcome = call.switches.take('refund')
    refundCard(outcome, refund)
    if (outcome === 'unrecorded') throw new Error('The test switch keeps this refund from being recorded.')
  })
}

export default dismiss
