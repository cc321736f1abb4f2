import { layOverJobs } from '../shared/business/jobs.ts'
import type { JobRecord } from '../shared/business/records/job.ts'
import { type PaymentRow, paymentEntryFromRow } from '../shared/business/records/payment.ts'
import { changed, findJob } from '../shared/business/store.ts'
import { OwnList } from './own-list.ts'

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
  const job = findJob(jobId)
  if (job) countIn(job)
  changed()
}

export const takenHere = (jobId: string): PaymentRow[] => taken.entries.filter((payment) => payment.jobId === jobId)

/** Until the job is read with the payment, or with one by hand that names its reference. */
function countIn(job: JobRecord): void {
  const missing = takenHere(job.id).filter(
    ({ id, reference_number }) =>
      !job.payments.some((known) => known.id === id || (reference_number && known.reference === reference_number)),
  )
  if (missing.length) job.payments = [...job.payments, ...missing.map(paymentEntryFromRow)]
}
