import { num, round2 } from './cents.ts'

/** What a job's customer has paid and still owes. */

export interface JobPayment {
  label?: string | null
  amount?: unknown
  date?: Date | null
}

export interface PaidJob {
  total?: unknown
  payments?: readonly JobPayment[] | null
}

export type PaymentStatus = 'Unpaid' | 'Deposit Paid' | 'Paid in Full'

/** Refunds are negative payments. Tips go to the staff and never count toward what the customer owes. */
export function totalPaid(job: PaidJob): number {
  let paid = 0
  for (const payment of job.payments ?? []) if (payment.label !== 'Tip') paid += num(payment.amount)
  return round2(paid)
}

export function balanceDue(job: PaidJob): number {
  return Math.max(0, round2(num(job.total) - totalPaid(job)))
}

export function getPaymentStatus(job: PaidJob): PaymentStatus {
  const paid = totalPaid(job)
  if (paid <= 0) return 'Unpaid'
  return paid >= num(job.total) - 0.005 ? 'Paid in Full' : 'Deposit Paid'
}

export function latestPaymentDate(job: PaidJob & { date: Date }): Date {
  let latest: Date | null = null
  for (const { date } of job.payments ?? []) if (date && (!latest || date > latest)) latest = date
  return latest ?? job.date
}

const DEFAULT_DEPOSIT_PERCENT = 25

export function depositPercent(settings: { deposit_percentage?: unknown } | null | undefined): number {
  const set = settings?.deposit_percentage
  const percent = set === null || set === undefined || set === '' ? Number.NaN : Number(set)
  return Number.isFinite(percent) && percent >= 0 ? percent : DEFAULT_DEPOSIT_PERCENT
}

export function expectedDepositAmount(
  job: PaidJob,
  settings: { deposit_percentage?: unknown } | null | undefined,
): number {
  return round2((num(job.total) * depositPercent(settings)) / 100)
}

/** The amount on a job card: a quote's price, what is still due, or nothing left on finished work. */
export function cardAmount(job: PaidJob & { status?: string | null }): {
  kind: 'total' | 'due' | 'paid'
  amount: number
} {
  if (job.status === 'Quote') return { kind: 'total', amount: num(job.total) }
  const amount = balanceDue(job)
  return { kind: job.status === 'Completed' && amount === 0 ? 'paid' : 'due', amount }
}
