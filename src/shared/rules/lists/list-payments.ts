import {
  chip,
  count,
  type DateLike,
  foldedFields,
  type ListOptions,
  recordFinder,
  sorted,
  type Text,
  timeOf,
} from './list-shared.ts'

/** The payments list, which has one row for each job. */

export const PAYMENT_STATUSES = ['Unpaid', 'Deposit Paid', 'Paid in Full', 'Refunded'] as const

/** A job as the payments list shows it. */
export interface PaymentListRow {
  status?: Text
  pastDue?: boolean | null
  /** The latest payment, or the job's day without one. */
  last?: DateLike
  hasPayments?: boolean | null
  methods?: readonly string[] | null
  jobNumber?: string | number | null
  paymentNumber?: Text
  customerName?: Text
}

export interface PaymentOptions extends ListOptions {
  /** Local midnights; the whole `to` day counts. */
  from?: DateLike
  to?: DateLike
  method?: Text
}

const PAST_DUE = 'Past due'

export const filterPayments = <R extends PaymentListRow>(rows: readonly R[], options?: PaymentOptions) =>
  paymentFinder(rows)(options)

/** Filters the same rows many times. */
export function paymentFinder<R extends PaymentListRow>(rows: readonly R[]): (options?: PaymentOptions) => R[] {
  const finder = recordFinder(rows, (row) => foldedFields(row.jobNumber, row.paymentNumber, row.customerName))
  return (options = {}) => {
    const status = chip(options.status)
    const { from, to, method } = options
    const end = to && new Date(to.getFullYear(), to.getMonth(), to.getDate(), 23, 59, 59, 999)
    const isFound = finder(options.query)
    return rows.filter((row, at) => {
      if (status && (status === PAST_DUE ? !row.pastDue : row.status !== status)) return false
      if ((from || end) && !row.hasPayments) return false
      if (from && timeOf(row.last) < from.getTime()) return false
      if (end && timeOf(row.last) > end.getTime()) return false
      if (method && !row.methods?.includes(method)) return false
      return isFound(at)
    })
  }
}

/** A past-due row counts twice: as past due and under its payment status. */
export function countPayments(rows: readonly Pick<PaymentListRow, 'status' | 'pastDue'>[]) {
  const pastDue = rows.filter((row) => row.pastDue).length
  return { ...count(rows, PAYMENT_STATUSES, (row) => row.status), [PAST_DUE]: pastDue }
}

export function sortPayments<R extends Pick<PaymentListRow, 'last'>>(rows: readonly R[], direction?: Text): R[] {
  return sorted(rows, direction, (row) => timeOf(row.last))
}
