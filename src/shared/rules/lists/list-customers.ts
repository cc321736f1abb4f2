/*
 * Works out what a customer has spent, narrows a customer list by stage and text, and writes rows
 * as CSV. `filterCustomers` builds a finder for a single use, while `customerFinder` keeps its
 * search texts for many sets of options.
 */
import { type PhoneOwner, phoneLines } from '../customers/phones.ts'
import { customerJobs, customerStage, jobsByCustomer, type StagedJob } from '../customers/stage.ts'
import { normalizeStatus } from '../jobs/job-status.ts'
import { round2 } from '../values/cents.ts'
import { csvCell } from '../values/text.ts'
import { chip, type DateLike, foldedFields, recordFinder, type Text } from './list-shared.ts'

/** The customers list: what each spent, filter and export. */

export interface SpentJob extends StagedJob {
  date?: DateLike
  payments?: readonly { amount?: number | null }[] | null
}

export interface ListedCustomer {
  id?: Text
  email?: Text
  stage?: Text
  createdAt?: DateLike
  name?: Text
  phone?: Text
  /** Where it is at hand: whoever calls may have another number than the first. */
  record?: PhoneOwner
}

/** Since the first job. Nobody has spent anything since a day that is still to come. */
export function spentSince(
  customer: ListedCustomer,
  jobs: readonly SpentJob[],
  now = new Date(),
): { amount: number; since: Date | null } {
  let amount = 0
  let since: Date | null = null
  for (const job of customerJobs(customer, jobs)) {
    // Starts from `now` and moves back to the earliest date, so a coming job never sets it: on
    // March 2, jobs of March 3 and 10 leave it null. It stands before the cancelled check because
    // a cancelled job still dates the customer.
    if (job.date && job.date <= (since ?? now)) since = job.date
    if (normalizeStatus(job.status) === 'Cancelled') continue
    for (const payment of job.payments ?? []) amount += payment.amount ?? 0
  }
  return { amount: round2(amount), since: since ?? customer.createdAt ?? null }
}

export interface CustomerOptions {
  stage?: Text
  query?: Text
}

/**
 * Jobs are grouped only for a chosen stage; without one, the finder never asks for a customer's
 * jobs.
 */
export const filterCustomers = <C extends ListedCustomer>(
  customers: readonly C[],
  { jobs, ...options }: CustomerOptions & { jobs?: readonly StagedJob[] | null } = {},
) => customerFinder(customers, jobsByCustomer(chip(options.stage) ? (jobs ?? []) : []))(options)

/** Filters the same customers many times. */
export function customerFinder<C extends ListedCustomer>(
  customers: readonly C[],
  jobsOf: (customer: C) => readonly StagedJob[],
): (options: CustomerOptions) => C[] {
  // A record's phones replace `phone` rather than add to it. Texts are kept by place, so
  // `customers` must keep its order as long as the finder is used.
  const finder = recordFinder(
    customers,
    ({ name, email }) => foldedFields(name, email),
    ({ phone, record }) => (record ? phoneLines(record) : phone),
  )
  return (options) => {
    const stage = chip(options.stage)
    const isFound = finder(options.query)
    return customers.filter(
      (customer, at) => isFound(at) && (!stage || customerStage(customer, jobsOf(customer)) === stage),
    )
  }
}

export interface CustomerCsvRow {
  name?: Text
  phone?: Text
  email?: Text
  address?: Text
  stage?: Text
  spent?: number | null
  firstJob?: Text
  lastJob?: Text
  jobs?: number | null
}

/**
 * The cells must stay in the order of the header. A missing `spent` is written as 0.00, a missing
 * `jobs` as an empty cell; without rows the header stands alone.
 */
export function customersCsv(rows: readonly CustomerCsvRow[]): string {
  const lines = rows.map((row) =>
    [
      row.name,
      row.phone,
      row.email,
      row.address,
      row.stage,
      (row.spent ?? 0).toFixed(2),
      row.firstJob,
      row.lastJob,
      row.jobs,
    ]
      .map(csvCell)
      .join(','),
  )
  return ['Name,Phone,Email,Address,Stage,Spent,First job,Last job,Jobs', ...lines].join('\r\n')
}
