import type { JobRecord } from '../../../shared/business/records/job.ts'
import { monthStart } from '../../../shared/rules/calendar/calendar-period.ts'
import { invoiceStateOf } from '../../../shared/rules/invoices/job-invoice.ts'
import { sorted } from '../../../shared/rules/lists/list-shared.ts'
import type { PaymentListRow } from '../../../shared/rules/lists/lists.ts'
import {
  balanceDue,
  getPaymentStatus,
  latestPaymentDate,
  type PaymentStatus,
  totalPaid,
} from '../../../shared/rules/money/job-balance.ts'
import { CAME_IN_BEFORE } from '../../../shared/rules/money/payment-methods.ts'
import { type Day, datePlusDays } from '../../../shared/rules/time/days.ts'
import { type WeekStart, weekStartDate } from '../../../shared/rules/time/week.ts'
import { round2 } from '../../../shared/rules/values/cents.ts'

/** What the payments view shows of the business's jobs. */

export interface PaymentRow extends PaymentListRow {
  job: JobRecord
  status: PaymentStatus
  pastDue: boolean
  last: Date
  methods: string[]
}

/** `day` is the business's today. */
export function paymentRow(job: JobRecord, day: Day): PaymentRow {
  const { payments, jobNumber, paymentNumber, customer } = job
  return {
    job,
    status: getPaymentStatus(job),
    pastDue: invoiceStateOf(job, null, day) === 'past_due',
    last: latestPaymentDate(job),
    hasPayments: payments.length > 0,
    methods: [...new Set(payments.map(({ method }) => method).filter(Boolean))],
    jobNumber,
    paymentNumber,
    customerName: customer.name,
  }
}

type Paid = Pick<JobRecord, 'total' | 'payments' | 'status'>

const sum = (amounts: readonly number[]) => round2(amounts.reduce((all, amount) => all + amount, 0))

/** Tips count as collected, and refunds take off. */
export function moneyFigures(jobs: readonly Paid[], today: Date, weekStart: WeekStart) {
  const payments = jobs.flatMap((job) => job.payments)
  const week = weekStartDate(today, weekStart)
  const month = monthStart(today)
  const collectedOf = (some: typeof payments) => {
    const between = (start: Date, end: Date) =>
      sum(some.filter(({ date }) => date >= start && date < end).map(({ amount }) => amount))
    return {
      collected: sum(some.map(({ amount }) => amount)),
      thisMonth: between(month, new Date(month.getFullYear(), month.getMonth() + 1)),
      thisWeek: between(week, datePlusDays(week, 7)),
    }
  }
  return {
    ...collectedOf(payments),
    /** How much of that Analytics doesn't count once more. */
    cameInBefore: collectedOf(payments.filter(({ method }) => CAME_IN_BEFORE.has(method))),
    outstanding: sum(jobs.map(balanceDue)),
    /** How much of that nobody is asked for. */
    cancelled: sum(jobs.filter(({ status }) => status === 'Cancelled').map(balanceDue)),
    /** No deposit is expected any more for work that is done. */
    pendingDeposits: jobs.filter((job) => job.status !== 'Completed' && totalPaid(job) <= 0).length,
  }
}

const DAY_MS = 86_400_000
const FAR = 1e9

/** The jobs that a payment is most likely for come first: those that owe something, the nearest to today. */
export function byUrgency(jobs: readonly JobRecord[], today: Date): JobRecord[] {
  const distance = (job: JobRecord) => {
    const days = Math.abs(job.date.getTime() - today.getTime()) / DAY_MS
    const isOwed = balanceDue(job) > 0 && job.status !== 'Cancelled' && !job.undated
    return isOwed ? days : days + FAR
  }
  return sorted(jobs, 'asc', distance)
}
