import { num, round2 } from '../values/cents.ts'

/**
 * What a job's customer has paid and still owes. What one invoice may ask for by now: src/shared/rules/money/asked.ts.
 * Decided in the database, too: `app.settle` in backend/schema/procedures/job-pricing.sql.
 */

export interface JobPayment {
  label?: string | null
  amount?: unknown
  date?: Date | null
}

export interface PaidJob {
  status?: string | null
  /** With what the work on site added. */
  total?: unknown
  payments?: readonly JobPayment[] | null
}

export type PaymentStatus = 'Unpaid' | 'Deposit Paid' | 'Paid in Full' | 'Refunded'

/** Charges that the work on site added. They are owed like the price, and have no tax. */
export function addedOnSite(charges: readonly { kind?: string | null; amount?: unknown }[] | null | undefined): number {
  return round2((charges ?? []).reduce((sum, { kind, amount }) => sum + (kind === 'site' ? num(amount) : 0), 0))
}

/** Refunds are negative payments. Tips go to the staff and never count toward what the customer owes. */
export function totalPaid(job: PaidJob): number {
  let sum = 0
  for (const { label, amount } of job.payments ?? []) if (label !== 'Tip') sum += num(amount)
  return round2(sum)
}

export function balanceDue(job: PaidJob): number {
  return Math.max(0, round2(num(job.total) - totalPaid(job)))
}

/** The most that the customer may be asked for: nothing once the job is cancelled. */
export function amountOwed(job: PaidJob): number {
  return job.status === 'Cancelled' ? 0 : balanceDue(job)
}

/** Whether a deposit is all that came in. One that covers the whole price is a payment like any other. */
export const isOnlyDeposit = (job: PaidJob) =>
  balanceDue(job) > 0 && (job.payments ?? []).every(({ label }) => label === 'Deposit' || label === 'Tip')

/** What to know of a job's money before it is cancelled; empty when there is none. */
export function moneyLeftOn(job: PaidJob, format: (amount: number) => string): string {
  const paid = totalPaid(job)
  if (paid <= 0) return ''
  return `${isOnlyDeposit(job) ? 'A deposit of ' : ''}${format(paid)} was paid. Cancelling doesn't refund it.`
}

/** What was paid beyond the total. */
export function surplus(job: PaidJob): number {
  return Math.max(0, round2(totalPaid(job) - num(job.total)))
}

/** As the database stores it in `jobs.payment_status`. */
export function getPaymentStatus(job: PaidJob): PaymentStatus {
  const paid = totalPaid(job)
  // What is owed again after it was given back is a debt like any other.
  if (paid <= 0) return amountOwed(job) === 0 && wasRefunded(job) ? 'Refunded' : 'Unpaid'
  return paid >= num(job.total) - 0.005 ? 'Paid in Full' : 'Deposit Paid'
}

function wasRefunded({ payments }: PaidJob): boolean {
  const cameIn = payments?.some(({ label, amount }) => label !== 'Tip' && num(amount) > 0)
  return Boolean(cameIn && payments?.some(({ label }) => label === 'Refund'))
}

/** Money that went back is no payment. */
export function latestPaymentDate(job: PaidJob & { date: Date }): Date {
  let latest: Date | null = null
  for (const { date, amount } of job.payments ?? []) {
    if (date && num(amount) > 0 && (!latest || date > latest)) latest = date
  }
  return latest ?? job.date
}

/** The amount on a job card: a quote's or cancelled job's price, what is still due, or nothing left on finished work. */
export function cardAmount(job: PaidJob): {
  kind: 'total' | 'due' | 'paid'
  amount: number
} {
  if (job.status === 'Quote' || job.status === 'Cancelled') return { kind: 'total', amount: num(job.total) }
  const amount = balanceDue(job)
  return { kind: job.status === 'Completed' && amount === 0 ? 'paid' : 'due', amount }
}
