import { usd } from '../../src/shared/rules/usd.ts'
import { type Call, ConnectionLost, Refusal, type ServerFunction } from './call.ts'
import { type Business, businessOf } from './lib/business.ts'
import { byAction, id, text } from './lib/fields.ts'
import type { Job } from './lib/jobs.ts'
import { callerWith, type Person } from './lib/people.ts'
import { find } from './lib/rows.ts'
import { chargeCard, requireSquare } from './lib/square.ts'

interface ChargeAnswer {
  paymentId: string
  recorded: boolean
}

interface Charge {
  business: Business
  person: Person
  job: Job
  cents: number
  attemptId: string | null
}

async function charge(call: Call): Promise<object> {
  const business = await businessOf(call.db, call.body.businessId)
  const person = await callerWith(call, business.business_id, 'payments.create')
  const cents = call.body.amount
  if (typeof cents !== 'number' || !Number.isSafeInteger(cents) || cents < 1) throw new Refusal(400, 'Enter an amount.')
  await requireSquare(call.db, business)
  const number = Number(text(call.body.jobId).replace(/^#/, ''))
  const [job] = await find<Job>(call.db, 'jobs', 'business_id = $1 and job_number = $2', [
    business.business_id,
    Number.isInteger(number) && number < 2 ** 31 ? number : null,
  ])
  if (!job) throw new Refusal(404, 'Job not found.')

  const attemptId = call.body.attemptId ? id(call.body.attemptId) : null
  const wanted = { business, person, job, cents, attemptId }
  const outcome = call.switches.take('charge')
  if (outcome === 'busy') throw stillUndecided()
  const answer = attemptId ? await once(call, wanted, attemptId, outcome) : await chargeAndRecord(call, wanted, outcome)
  if (outcome === 'lost') throw new ConnectionLost()
  return answer
}

const stillUndecided = () => new Refusal(409, 'This payment is still being processed. Please wait a moment.')

/** A phone that never heard the answer asks again: the attempt is charged once, and its first answer repeated. */
async function once(call: Call, wanted: Charge, attempt: string, outcome: string | undefined): Promise<object> {
  const key = [wanted.business.business_id, attempt]
  const claimed = await call.db.query(
    'insert into app.card_attempts (business_id, attempt_id) values ($1, $2) on conflict do nothing returning 1',
    key,
  )
  if (!claimed.rows.length) return firstAnswer(call, key)

  const settle = (state: 'done' | 'failed', status: number, answer: object) =>
    call.db.query(
      `update app.card_attempts set state = $3, http_status = $4, answer = $5 where business_id = $1 and attempt_id = $2`,
      [...key, state, status, JSON.stringify(answer)],
    )
  try {
    const answer = await chargeAndRecord(call, wanted, outcome)
    await settle('done', 200, answer)
    return answer
  } catch (error) {
    // Only a refusal is certain not to have charged the card; anything else leaves the attempt undecided.
    if (error instanceof Refusal) await settle('failed', error.status, { error: error.message })
    throw error
  }
}

async function firstAnswer(call: Call, key: string[]): Promise<object> {
  const { rows } = await call.db.query<{
    state: string
    http_status: number
    answer: ChargeAnswer & { error: string }
  }>('select state, http_status, answer from app.card_attempts where business_id = $1 and attempt_id = $2', key)
  const first = rows[0]
  if (first?.state === 'done') return first.answer
  if (first?.state === 'failed') throw new Refusal(first.http_status as Refusal['status'], first.answer.error)
  throw stillUndecided()
}

/** Once the card is charged the answer is a success, whatever becomes of the record: nobody may charge again. */
async function chargeAndRecord(call: Call, wanted: Charge, outcome: string | undefined): Promise<ChargeAnswer> {
  const { job, cents, person, attemptId } = wanted
  const paymentId = await chargeCard(text(call.body.sourceId), outcome)
  try {
    if (outcome === 'unrecorded') throw new Error('The test switch keeps this payment from being recorded.')
    // An app that sends an attempt writes the receipt invoice itself.
    await call.db.query('select app.record_card_charge($1, $2, $3, $4)', [job.id, paymentId, cents / 100, !attemptId])
    return { paymentId, recorded: true }
  } catch (error) {
    console.error(`Card payment ${paymentId} of job #${job.job_number} was not recorded:`, error)
    const line = `Card charged ${usd(cents / 100)}, but the payment was not recorded (${paymentId}). Please add it by hand.`
    await call.db
      .query(`select app.log_job($1, 'payment', $2, $3)`, [job.id, line, person.email])
      .catch((failure) => console.error('Its activity line was not written either:', failure))
    return { paymentId, recorded: false }
  }
}

export default byAction({ charge }) satisfies ServerFunction
