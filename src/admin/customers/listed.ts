import { customerName } from '../../shared/business/customers.ts'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import { type JobRecord, withTrueDates } from '../../shared/business/records/job.ts'
import { customerStage, type Stage, spentSince } from '../../shared/rules/lists/lists.ts'

/** The customers of the list and of its export, with what follows from their jobs. */

export interface ListedCustomer {
  id: string
  name: string
  phone: string | null
  email: string | null
  stage: string | null
  createdAt: Date
  record: CustomerRecord
}

export interface CustomerChoice {
  stage: Stage | 'all'
  query: string
}

export const listedCustomers = (customers: readonly CustomerRecord[]): ListedCustomer[] =>
  customers.map((record) => ({
    id: record.id,
    name: customerName(record),
    phone: record.phone,
    email: record.email,
    stage: record.stage,
    createdAt: new Date(record.created_at),
    record,
  }))

/** Whoever had or will have the latest job comes first; without jobs the day counts on which the customer was added. */
export function latestFirst(customers: readonly ListedCustomer[], jobs: readonly JobRecord[]): ListedCustomer[] {
  const lastJob = new Map<string | null, number>()
  for (const { customerId, date } of withTrueDates(jobs)) {
    if (date && date.getTime() > (lastJob.get(customerId) ?? 0)) lastJob.set(customerId, date.getTime())
  }
  const lastActivity = ({ id, createdAt }: ListedCustomer) => lastJob.get(id) ?? createdAt.getTime()
  return customers
    .map((customer) => ({ customer, at: lastActivity(customer) }))
    .sort((a, b) => b.at - a.at)
    .map(({ customer }) => customer)
}

export function historyOf(customer: ListedCustomer, jobsOf: (customer: ListedCustomer) => JobRecord[]) {
  const own = withTrueDates(jobsOf(customer))
  return { jobs: own, stage: customerStage(customer, own), spent: spentSince(customer, own) }
}
