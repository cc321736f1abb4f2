import { logJobActivity } from '../business/activity-log.ts'
import { BUSINESS_ID } from '../business/backend.ts'
import { loadJob } from '../business/jobs.ts'
import type { JobRecord } from '../business/records/job.ts'
import { balanceDue } from '../rules/money/job-balance.ts'
import { toCents } from '../rules/values/cents.ts'
import { end, keep } from './attempts.ts'
import { jobOf, paymentLine, type SignedReceipt } from './money-calls.ts'
import { askServer, MoneyError, noAnswer, writeMoney } from './write.ts'

/** Charging a card once, whatever becomes of the answer. */

export interface CardCharge {
  /** From `begin`. */
  id: string
  /** What the card form gave. */
  token: string
  cents: number
  /** What is paid beyond the job's own price. */
  added?: number
  /** What the customer signed on site. */
  receipt?: SignedReceipt
}

export interface Charged {
  amount: number
  /** The card processor's number of the payment. */
  reference: string
  /** False when the card was charged but the job doesn't show it. */
  recorded: boolean
}

/** One card at a time on the whole page. */
let charging = false

/**
 * Throws a `MoneyError`. When that was not `answered`, the card may have been charged: the attempt stays open, and
 * `lookForCharge` tells what became of it. Status 409 says that the server itself still waits.
 */
export async function chargeCard(
  jobId: string,
  { id, token, cents, added = 0, receipt }: CardCharge,
): Promise<Charged> {
  if (charging) throw new MoneyError('Another card is being charged. Wait for its answer.', true)
  const job = jobOf(jobId)
  // The server refuses when less is due by the time that it hears of this.
  const due = toCents(balanceDue(job))
  const money = { amount: cents, due, added }
  const call = { action: 'charge', businessId: BUSINESS_ID, sourceId: token, ...money, jobId: job.jobNumber }
  const attempt = { id, jobId, cents, at: Date.now() }
  charging = true
  keep(attempt)
  try {
    const charged = await writeMoney<Charged>(jobId, {
      send: async () => {
        const body = { ...call, attemptId: id, ...(receipt && { receipt }) }
        const answer = await askServer('square-payment', body, { fallback: 'Payment request failed.' })
        const { paymentId: reference, recorded } = answer
        if (typeof reference !== 'string' || !reference) return undefined
        return { amount: cents / 100, reference, recorded: recorded !== false }
      },
      find: (job) => chargeOn(job, id),
      log: ({ amount, recorded }) => (recorded ? paymentLine(amount, 'Square') : null),
      logId: id,
    })
    settle(id)
    if (!charged.recorded && charged.reference) keep({ ...attempt, unrecorded: charged.reference })
    return charged
  } catch (error) {
    const { answered, status } = error as MoneyError
    if (!answered) throw noAnswer('No answer. The card may have been charged.', status)
    settle(id)
    throw error
  } finally {
    charging = false
  }
}

function chargeOn(job: JobRecord, id: string): Charged | undefined {
  const payment = job.payments.find((one) => one.id === id)
  return payment && { amount: payment.amount, reference: payment.reference, recorded: true }
}

const LOOK_AGAIN_MS = 3_000
const LOOKS = 10

/** Charges whose end the page knows. */
const settled = new Set<string>()

/** Looks for half a minute whether a charge without an answer arrives on its job; null when it doesn't, or ended otherwise. */
export async function lookForCharge(jobId: string, id: string): Promise<Charged | null> {
  for (let look = 0; look < LOOKS; look++) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_AGAIN_MS))
    const job = settled.has(id) ? null : await loadJob(jobId).catch(() => null)
    if (settled.has(id)) return null
    const charged = job && chargeOn(job, id)
    // Whoever is trying again gets the answer there.
    if (!charged || charging) continue
    settle(id)
    logJobActivity(job, paymentLine(charged.amount, 'Square'), id)
    return charged
  }
  return null
}

function settle(id: string): void {
  settled.add(id)
  end(id)
}
