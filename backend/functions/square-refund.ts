/*
 * Gives money of a card payment back and writes the refund down. The request names a payment,
 * which leads to its invoice and job; the caller's right is checked on that job before anything
 * else happens. Then the database sets the amount aside, the card is refunded and the refund is
 * recorded, in that order. A failure before the card refund gives the amount free again; one after
 * it is answered with a warning, while the record is tried again in the background.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { businessOf } from './lib/business.ts'
import { dollars, id, text } from './lib/fields.ts'
import type { Invoice } from './lib/invoices.ts'
import type { Job } from './lib/jobs.ts'
import { callerOnJob } from './lib/people.ts'
import { type Database, rowOf } from './lib/rows.ts'
import { moveCardMoney, refundCard, requireSquare } from './lib/square.ts'

const NOT_RECORDED = 'The card was refunded. The job will show it in a few minutes; do not refund it again.'
const SLOW_BANK = 'The refund was made. It can take the bank a few days to show it.'

interface Wanted {
  /** The card payment that the money goes back through. */
  source: string
  amount: number | null
  /** What was left of the payment when the person pressed. */
  left: number | null
  reason: string
  mode: 'lower_price' | 'owed_again'
  by: string
  /** The id of the payment that the refund becomes. */
  id: string | null
}

const refund: ServerFunction = async (call: Call) => {
  const { body, db } = call
  const source = await rowOf<{ id: string; invoice_id: string }>(db, 'invoice_payments', body.payment_id)
  const invoice = await rowOf<Invoice>(db, 'invoices', source.invoice_id)
  const person = await callerOnJob(call, await rowOf<Job>(db, 'jobs', invoice.job_id), 'payments.update')
  const { mode } = body
  // Besides refusing other values, this narrows the type, so that `mode` fits `Wanted`.
  if (mode !== 'lower_price' && mode !== 'owed_again') throw new Refusal(400, 'Choose what happens to the job.')
  await requireSquare(db, await businessOf(db, invoice.business_id))
  const wanted: Wanted = {
    source: source.id,
    amount: dollars(body.amount_to_refund),
    left: dollars(body.left),
    reason: text(body.reason),
    mode,
    by: person.email,
    id: body.id ? id(body.id) : null,
  }
  // Tells one request from another by amount, payment and mode: 25 of payment p1 gives "refund 25
  // of p1, owed_again". The reason is not part of it.
  const asked = `refund ${wanted.amount} of ${source.id}, ${mode}`
  return moveCardMoney(db, wanted.id, asked, () => refundAndRecord(call, wanted))
}

/** Sets the amount aside first, so that two refunds at once can't give back more than was paid. */
async function refundAndRecord(call: Call, wanted: Wanted): Promise<object> {
  const { source, amount, left, reason, mode, by, id } = wanted
  // Stands before the amount is set aside: if it fails, no refund was begun that would have to be
  // undone.
  await call.db.query('select app.record_waiting_refunds()')
  // The order is that of the procedure, with the reason before what was left, unlike in `Wanted`.
  const { rows } = await call.db.query<{ id: string }>('select app.begin_card_refund($1, $2, $3, $4) as id', [
    source,
    amount,
    reason,
    left,
  ])
  const begun = rows[0]?.id

  const outcome = call.switches.take('refund')
  let refund_id: string
  try {
    refund_id = refundCard(outcome)
  } catch (error) {
    await call.db.query('select app.fail_card_refund($1)', [begun])
    throw error
  }
  // From here on the card is refunded. An error must not reach the caller as a failed refund, who
  // would then press again.
  try {
    if (outcome === 'unrecorded') throw new Error('The test switch keeps this refund from being recorded.')
    await call.db.query('select app.record_card_refund($1, $2, $3, $4, $5)', [begun, refund_id, mode, by, id])
  } catch (error) {
    console.error(`Card refund ${refund_id} was not recorded:`, error)
    await recordLater(call.db, [begun, refund_id, mode, by, id])
    return { mode, recorded: false, refund_id, warning: NOT_RECORDED }
  }
  return { mode, recorded: true, refund_id, ...(outcome === 'warning' && { warning: SLOW_BANK }) }
}

/**
 * The pauses add up: the tries come about 1 s, 11 s, 71 s and 671 s after the failure.
 */
const TRY_AGAIN_MS = [1_000, 10_000, 60_000, 600_000]

/** It is kept, so that a server that stops meanwhile goes on with it: every refund looks for what others left. */
async function recordLater(db: Database, refund: unknown[]): Promise<void> {
  const columns = 'refund, refund_id, mode, by_email, payment'
  await db
    .query(`insert into app.refunds_to_record (${columns}) values ($1, $2, $3, $4, $5)`, refund)
    .catch((error) => console.error('It was not kept for later either:', error))
  // Not awaited, so the answer doesn't wait for the pauses, and `ref: false` lets the process end
  // during one. The first try that reports none left ends the loop.
  void (async () => {
    for (const pause of TRY_AGAIN_MS) {
      await wait(pause, undefined, { ref: false })
      const { rows } = await db.query<{ left: number }>('select app.record_waiting_refunds() as left')
      if (!rows[0]?.left) return
    }
  })().catch((error) => console.error('Refunds still wait to be recorded:', error))
}

export default refund
