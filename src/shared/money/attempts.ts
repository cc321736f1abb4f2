import { businessStore } from '../business/business-store.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findJob } from '../business/store.ts'
import { formatMoney } from '../rules/values/locale.ts'
import { newId } from '../rules/values/new-id.ts'
import { listOf } from '../rules/values/stored.ts'

/**
 * Card charges of which this device doesn't know how they ended, kept over restarts. Until that is known, nobody may
 * charge another card for the same money by accident.
 */
export interface Attempt {
  /** Becomes the id of the payment. */
  id: string
  jobId: string
  cents: number
  /** When the request left, in milliseconds. */
  at: number
  /** The card was charged under this number, but the job doesn't show it: it has to be recorded by hand. */
  unrecorded?: string
}

const KEY = 'tovrena.cardAttempts'

/** Other tabs keep theirs in the same place. */
const all = () => listOf(businessStore.getJson(KEY)) as Attempt[]

export function keep(attempt: Attempt): void {
  businessStore.setJson(KEY, [...all().filter(({ id }) => id !== attempt.id), attempt])
}

export function end(id: string): void {
  businessStore.setJson(
    KEY,
    all().filter((attempt) => attempt.id !== id),
  )
}

/** Those that no payment of their job has settled meanwhile. */
function open(): Attempt[] {
  for (const attempt of all()) if (isSettled(attempt, findJob(attempt.jobId))) end(attempt.id)
  return all()
}

function isSettled({ id, unrecorded }: Attempt, job: JobRecord | undefined): boolean {
  return Boolean(job?.payments.some((payment) => payment.id === id || (unrecorded && payment.reference === unrecorded)))
}

/** Whether anybody still has to know how it ended. */
export const isOpen = ({ id }: Attempt) => open().some((attempt) => attempt.id === id)

/** What stands open on a job; whoever takes money for it in another way has to be asked first. */
export const openFor = (jobId: string): Attempt | undefined => open().find((attempt) => attempt.jobId === jobId)

/**
 * The id for a card charge. A charge of the same amount on the same job repeats the one that got no answer; any other that
 * is open has to be asked about first. `past` is the one that the person chose to go on in spite of.
 */
export function begin(jobId: string, cents: number, past?: Attempt): { id: string } | { ask: Attempt } {
  if (past && !past.unrecorded) end(past.id)
  const attempts = open().filter(({ id, unrecorded, ...attempt }) =>
    unrecorded ? attempt.jobId === jobId && id !== past?.id : true,
  )
  const same = attempts.find((attempt) => !attempt.unrecorded && attempt.jobId === jobId && attempt.cents === cents)
  if (same) return { id: same.id }
  const [ask] = attempts
  return ask ? { ask } : { id: newId() }
}

/** What the person has to know about it before they go on. */
export function attemptText({ jobId, cents, unrecorded }: Attempt): string {
  const amount = formatMoney(cents / 100)
  if (unrecorded) {
    return `Charged ${amount}, but it couldn't be saved on the job. Record it by hand (reference ${unrecorded}) — don't charge again.`
  }
  const job = findJob(jobId)
  return `A card charge of ${amount}${job ? ` for job #${job.jobNumber}` : ''} got no answer. The card may have been charged.`
}
