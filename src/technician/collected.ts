import { layOverJobs } from '../shared/business/jobs.ts'
import { canDo } from '../shared/business/person.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { type PaymentRow, paymentEntryFromRow } from '../shared/business/records/payment.ts'
import { changed, findJob } from '../shared/business/store.ts'
import { isTakenBack } from '../shared/rules/money/receipt-choice.ts'
import { OwnList } from './own-list.ts'
import { passedOn, refusedMoney, unsentWrites } from './unsent.ts'

/** The payments that were collected on this device. They count at once, and here alone they can be refunded. */

interface Taken extends PaymentRow {
  jobId: string
}

const KEPT_DAYS = 60
const DAY_MS = 86_400_000

const taken = new OwnList<Taken>('taken')

layOverJobs(countIn)

export function addTaken(jobId: string, payment: PaymentRow): void {
  const oldest = Date.now() - KEPT_DAYS * DAY_MS
  taken.keepOnly(({ created_at }) => Date.parse(created_at) > oldest)
  taken.add({ ...payment, jobId })
  // A tip that was refused may be another one now.
  passedOn(payment.id)
  const job = findJob(jobId)
  if (job) {
    // The amount of a tip can change.
    if (payment.payment_type === 'Tip') job.payments = job.payments.filter(({ id }) => id !== payment.id)
    countIn(job)
  }
  changed()
}

/** From here on it counts as soon as the office has recorded it. */
export function forgetTaken(jobId: string, id: string): void {
  taken.keepOnly((payment) => payment.id !== id)
  const job = findJob(jobId)
  if (job) job.payments = job.payments.filter((payment) => payment.id !== id)
  changed()
}

/** For a payment that was refused, and goes out once there is a signal. */
export function countAgain(jobId: string): void {
  const job = findJob(jobId)
  if (job) countIn(job)
  changed()
}

/** What the office refused is still owed. */
export function takenHere(jobId: string): PaymentRow[] {
  const refused = new Set(refusedMoney().map(({ id }) => id))
  return taken.entries.filter((payment) => payment.jobId === jobId && !refused.has(payment.id))
}

/** Until the job is read with the payment, or with one by hand that names its reference. */
function countIn(job: JobRecord): void {
  // Whoever may not see payments sees their sum, with everything in it that was sent.
  const waiting = canDo('payments', 'view') ? null : new Set(unsentWrites().map(({ id }) => id))
  const missing = takenHere(job.id).filter(
    ({ id, reference_number, ...payment }) =>
      !isTakenBack(payment) &&
      (!waiting || waiting.has(id)) &&
      !job.payments.some(
        (known) =>
          known.id === id ||
          // Only a card payment's number is its own: people type the same words twice.
          (payment.payment_method === 'Square' && reference_number && known.reference === reference_number),
      ),
  )
  if (missing.length) job.payments = [...job.payments, ...missing.map(paymentEntryFromRow)]
}
