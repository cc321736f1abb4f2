/*
 * Charges a customer's card for a job and records the payment. `charge` checks the request, then
 * `moveCardMoney` runs `chargeAndRecord`, which looks at the job once more, takes the money and
 * writes it down. Refusals inside that step travel as values and become errors again at the end.
 * Amounts are whole cents until they are recorded or shown.
 */
import { isSignature } from '../../src/shared/rules/invoices/signature.ts'
import { toCents } from '../../src/shared/rules/values/cents.ts'
import { objectOf } from '../../src/shared/rules/values/stored.ts'
import { usd } from '../../src/shared/rules/values/usd.ts'
import { type Call, ConnectionLost, Refusal, type ServerFunction } from './call.ts'
import { businessOf, requireApproved } from './lib/business.ts'
import { byAction, id, text } from './lib/fields.ts'
import { type ChargeOnSite, chargesOnSite, type Job, jobToPay } from './lib/jobs.ts'
import { stillUndecided } from './lib/once.ts'
import type { Person } from './lib/people.ts'
import { rowOf } from './lib/rows.ts'
import { chargeCard, chargeOf, checkAlone, moveCardMoney, requireSquare } from './lib/square.ts'

interface ChargeAnswer {
  /**
   * With `recorded` false the card was charged all the same, and this id is the way to find the
   * payment.
   */
  paymentId: string
  recorded: boolean
}

/** What the customer signed on site, kept as a paid invoice. */
interface Receipt {
  service_id: string | null
  adjustments: ChargeOnSite[]
  signature_png: string | null
}

interface Charge {
  person: Person
  job: Job
  cents: number
  /** What was due, in cents, when the person pressed. */
  due: number | null
  /** What is paid beyond that, in cents; null from pages that don't say. */
  added: number | null
  /** The id of the payment to come. */
  id: string | null
  receipt: Receipt | null
}

async function charge(call: Call): Promise<object> {
  const business = await businessOf(call.db, call.body.businessId)
  const { job, person } = await jobToPay(call, business.business_id, call.body.jobId)
  const cents = call.body.amount
  // Refuses 0, 12.5 and the string "1200"; the number 1200 means $12.00.
  if (typeof cents !== 'number' || !Number.isSafeInteger(cents) || cents < 1) throw new Refusal(400, 'Enter an amount.')
  requireApproved(business)
  await requireSquare(call.db, business)

  const attempt = call.body.attemptId ? id(call.body.attemptId) : null
  const due = typeof call.body.due === 'number' ? call.body.due : null
  const added = typeof call.body.added === 'number' ? call.body.added : null
  // `receiptOf` runs here, before any money moves, so an unreadable signature stops the request
  // while the card is still untouched.
  const wanted = { person, job, cents, due, added, id: attempt, receipt: receiptOf(call.body.receipt) }
  const outcome = call.switches.take('charge')
  if (outcome === 'busy') throw stillUndecided()
  // The catch sits inside the callback, so `moveCardMoney` gets a refusal as an ordinary result,
  // while other errors still reach it as errors.
  const answer = await moveCardMoney(call.db, attempt, chargeOf(job.id, cents), () =>
    chargeAndRecord(call, wanted, outcome).catch(declined),
  )
  // Comes after the money step, so the caller loses the answer although the attempt has run to its
  // end.
  if (outcome === 'lost') throw new ConnectionLost()
  if ('declined' in answer) throw new Refusal(400, answer.declined)
  return answer
}

/** A declined card is an answer too: a phone that never heard it must not try the same card again. */
function declined(error: unknown): { declined: string } {
  // This also takes in refusals from `checkAlone` and `checkDue`, not just those of the card.
  if (error instanceof Refusal) return { declined: error.message }
  throw error
}

function receiptOf(given: unknown): Receipt | null {
  if (!given) return null
  const { service_id, adjustments, signature_png } = objectOf(given)
  const signature = text(signature_png)
  if (signature && !isSignature(signature)) throw new Refusal(400, 'The signature could not be read.')
  return {
    service_id: service_id ? id(service_id) : null,
    adjustments: chargesOnSite(adjustments),
    signature_png: signature || null,
  }
}

/** Others may have paid while this request was on its way. */
async function checkDue({ db }: Call, { job, cents, due, added }: Charge): Promise<void> {
  const { balance_due } = await rowOf<Job>(db, 'jobs', job.id)
  const dueNow = toCents(balance_due)
  // If 5000 was due at the press and 3000 is now, the charge is refused. A balance that has grown
  // passes.
  if (due !== null && dueNow < due) {
    throw new Refusal(400, 'Less is due on this job by now. Check the amount, then try again.')
  }
  // With 5000 due now and 500 added, 5500 passes and 5501 is refused. When `added` is null this
  // limit is skipped.
  if (added !== null && cents > dueNow + added) {
    throw new Refusal(400, `Only ${usd(dueNow / 100)} is due on this job. Check the amount, then try again.`)
  }
}

/** Once the card is charged the answer is a success, whatever becomes of the record: nobody may charge again. */
async function chargeAndRecord(call: Call, wanted: Charge, outcome: string | undefined): Promise<ChargeAnswer> {
  const { job, cents, person } = wanted
  await checkAlone(call.db, wanted.id, job.id)
  await checkDue(call, wanted)
  // Both checks have to come before this line, as a refusal after it would be told as a decline of
  // a card that was charged. It stays outside the `try`, so its own errors are not mistaken for a
  // failed record.
  const paymentId = await chargeCard(text(call.body.sourceId), outcome)
  try {
    if (outcome === 'unrecorded') throw new Error('The test switch keeps this payment from being recorded.')
    const receipt = wanted.receipt && JSON.stringify(wanted.receipt)
    // The record takes dollars: 1234 cents go in as 12.34.
    const values = [job.id, paymentId, cents / 100, wanted.id, receipt]
    await call.db.query('select app.record_card_charge($1, $2, $3, $4, $5)', values)
    return { paymentId, recorded: true }
  } catch (error) {
    console.error(`Card payment ${paymentId} of job #${job.job_number} was not recorded:`, error)
    const line = `Card charged ${usd(cents / 100)}, but the payment was not recorded (${paymentId}). Please add it by hand.`
    // A failure here is just logged; thrown on, it would replace the answer that carries the
    // payment's id.
    await call.db
      .query(`select app.log_job($1, 'payment', $2, $3)`, [job.id, line, person.email])
      .catch((failure) => console.error('Its activity line was not written either:', failure))
    return { paymentId, recorded: false }
  }
}

export default byAction({ charge }) satisfies ServerFunction
