import { normalizeStatus } from '../jobs/job-status.ts'
import { grouped } from '../values/groups.ts'

/** Whose jobs are whose, and the customer's stage, which follows from them. */

type Text = string | null | undefined

export const STAGES = ['lead', 'new', 'contacted', 'existing'] as const
export type Stage = (typeof STAGES)[number]

/** What ties a job to its customer. */
export interface CustomersJob {
  customerId?: Text
  customer?: { email?: Text } | null
}

export interface StagedJob extends CustomersJob {
  status?: Text
}

interface CustomerIdentity {
  id?: Text
  email?: Text
}

/** Database ids decide when both sides have one; else the exact e-mail does. */
function belongsTo(customer: CustomerIdentity, job: CustomersJob): boolean {
  if (customer.id && job.customerId) return customer.id === job.customerId
  return Boolean(customer.email) && customer.email === job.customer?.email
}

export function customerJobs<J extends CustomersJob>(customer: CustomerIdentity, jobs: readonly J[]): J[] {
  return jobs.filter((job) => belongsTo(customer, job))
}

/**
 * `customerJobs` for a whole list of customers, in no particular order: the jobs are read once, not once for every
 * customer. What it answers can be handed to `customerStage` and `spentSince` in place of all jobs.
 */
export function jobsByCustomer<J extends CustomersJob>(jobs: readonly J[]): (customer: CustomerIdentity) => J[] {
  const ofId = grouped(jobs, (job) => job.customerId)
  const ofEmail = grouped(jobs, (job) => job.customer?.email)
  const withoutId = grouped(jobs, (job) => (job.customerId ? null : job.customer?.email))
  return ({ id, email }) => {
    if (!id) return ofEmail.get(email ?? '') ?? []
    return [...(ofId.get(id) ?? []), ...(withoutId.get(email ?? '') ?? [])]
  }
}

/** "contacted" is only ever set by hand; the other stages follow from the customer's jobs. */
export function customerStage(customer: CustomerIdentity & { stage?: Text }, jobs: readonly StagedJob[]): Stage {
  const chosen = STAGES.find((stage) => stage === customer.stage)
  if (chosen) return chosen
  const statuses = customerJobs(customer, jobs).map((job) => normalizeStatus(job.status))
  if (statuses.includes('Completed')) return 'existing'
  return statuses.some((status) => status !== 'Cancelled') ? 'new' : 'lead'
}

/** Stages are no strict progression, so none is ever "done". */
export function stageSteps(stage: Text) {
  return STAGES.map((each) => ({ stage: each, state: each === stage ? ('current' as const) : ('todo' as const) }))
}
