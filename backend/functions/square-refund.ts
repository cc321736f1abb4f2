import { type Call, Refusal, type ServerFunction } from './call.ts'
import { businessOf } from './lib/business.ts'
import { dollars, text } from './lib/fields.ts'
import { callerWith } from './lib/people.ts'
import { rowOf } from './lib/rows.ts'
import { refundCard, requireSquare } from './lib/square.ts'

const NOT_RECORDED =
  'The card was refunded, but the refund could not be recorded on the job. Do not refund it again; add it by hand.'
const SLOW_BANK = 'The refund was made. It can take the bank a few days to show it.'

/** Sets the amount aside first, so that two refunds at once can't give back more than was paid. */
const refund: ServerFunction = async (call: Call) => {
  const payment = await rowOf<{ id: string; business_id: string }>(call.db, 'invoice_payments', call.body.payment_id)
  const person = await callerWith(call, payment.business_id, 'payments.update')
  const mode = call.body.mode
  if (mode !== 'lower_price' && mode !== 'owed_again') throw new Refusal(400, 'Choose what happens to the job.')
  await requireSquare(call.db, await businessOf(call.db, payment.business_id))
  const { rows } = await call.db.query<{ id: string }>('select app.begin_card_refund($1, $2, $3) as id', [
    payment.id,
    dollars(call.body.amount_to_refund),
    text(call.body.reason),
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
  try {
    if (outcome === 'unrecorded') throw new Error('The test switch keeps this refund from being recorded.')
    await call.db.query('select app.record_card_refund($1, $2, $3, $4)', [begun, refund_id, mode, person.email])
  } catch (error) {
    console.error(`Card refund ${refund_id} was not recorded:`, error)
    return { mode, recorded: false, refund_id, warning: NOT_RECORDED }
  }
  return { mode, recorded: true, refund_id, ...(outcome === 'warning' && { warning: SLOW_BANK }) }
}

export default refund
