import { round2 } from './cents.ts'
import { minutesOf } from './clock.ts'
import { dayNumber } from './days.ts'
import { normalizeStatus, STATUSES } from './job-status.ts'
import { csvCell, digits, fold } from './text.ts'

/** The console's lists of jobs, customers, proposals and payments: who passes the chips and the search, in what order. */

export const STAGES = ['lead', 'new', 'contacted', 'existing'] as const
export const PROPOSAL_STATUSES = ['Draft', 'Sent', 'Accepted', 'Declined'] as const
export const PAYMENT_STATUSES = ['Unpaid', 'Deposit Paid', 'Paid in Full', 'Refunded'] as const
export type Stage = (typeof STAGES)[number]

type Text = string | null | undefined
type DateLike = Date | null | undefined

// ---------------------------------------------------------------- customers

/** What ties a job to its customer. */
export interface CustomersJob {
  customerId?: Text
  customer?: { email?: Text } | null
}

export interface StagedJob extends CustomersJob {
  status?: Text
}

export interface SpentJob extends StagedJob {
  date?: DateLike
  payments?: readonly { amount?: number | null }[] | null
}

export interface ListedCustomer {
  supabaseId?: Text
  email?: Text
  stage?: Text
  createdAt?: DateLike
  name?: Text
  phone?: Text
}

type CustomerIdentity = Pick<ListedCustomer, 'supabaseId' | 'email'>

/** Database ids decide when both sides have one; else the exact e-mail does. */
function belongsTo(customer: CustomerIdentity, job: CustomersJob): boolean {
  if (customer.supabaseId && job.customerId) return customer.supabaseId === job.customerId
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
  return ({ supabaseId, email }) => {
    if (!supabaseId) return ofEmail.get(email ?? '') ?? []
    return [...(ofId.get(supabaseId) ?? []), ...(withoutId.get(email ?? '') ?? [])]
  }
}

function grouped<T>(records: readonly T[], keyOf: (record: T) => Text): Map<string, T[]> {
  const groups = new Map<string, T[]>()
  for (const record of records) {
    const key = keyOf(record)
    if (!key) continue
    const group = groups.get(key)
    if (group) group.push(record)
    else groups.set(key, [record])
  }
  return groups
}

/** "contacted" is only ever set by hand; the other stages follow from the customer's jobs. */
export function customerStage(customer: ListedCustomer, jobs: readonly StagedJob[]): Stage {
  const chosen = STAGES.find((stage) => stage === customer.stage)
  if (chosen) return chosen
  const statuses = customerJobs(customer, jobs).map((job) => normalizeStatus(job.status))
  if (statuses.includes('Completed')) return 'existing'
  return statuses.some((status) => status !== 'Cancelled') ? 'new' : 'lead'
}

export function spentSince(
  customer: ListedCustomer,
  jobs: readonly SpentJob[],
): { amount: number; since: Date | null } {
  let amount = 0
  let since: Date | null = null
  for (const job of customerJobs(customer, jobs)) {
    if (job.date && (!since || job.date < since)) since = job.date
    if (normalizeStatus(job.status) === 'Cancelled') continue
    for (const payment of job.payments ?? []) amount += payment.amount ?? 0
  }
  return { amount: round2(amount), since: since ?? customer.createdAt ?? null }
}

export function filterCustomers<C extends ListedCustomer>(
  customers: readonly C[],
  options: { stage?: Text; query?: Text; jobs?: readonly StagedJob[] | null } = {},
): C[] {
  const stage = chip(options.stage)
  const jobsOf = jobsByCustomer(stage ? (options.jobs ?? []) : [])
  const found = search(options.query)
  const phone = digits(options.query)
  return customers.filter(
    (customer) =>
      (found(customer.name, customer.email) || (phone.length >= 3 && digits(customer.phone).includes(phone))) &&
      (!stage || customerStage(customer, jobsOf(customer)) === stage),
  )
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

// ---------------------------------------------------------------- jobs

export interface ListedJob {
  status?: Text
  date?: DateLike
  /** A clock label such as "8:00 AM". */
  time?: Text
  jobNumber?: string | number | null
  customer?: { name?: Text } | null
  service?: Text
  address?: Text
}

export interface ListOptions {
  status?: Text
  query?: Text
}

export function filterJobs<J extends ListedJob>(jobs: readonly J[], options: ListOptions = {}): J[] {
  const status = chip(options.status)
  const found = search(options.query)
  return jobs.filter(
    (job) =>
      (!status || normalizeStatus(job.status) === status) &&
      found(job.jobNumber, job.customer?.name, job.service, job.address),
  )
}

export function countByStatus(jobs: readonly Pick<ListedJob, 'status'>[]) {
  return count(jobs, STATUSES, (job) => normalizeStatus(job.status))
}

/** An unreadable time counts as midnight. */
export function sortJobs<J extends Pick<ListedJob, 'date' | 'time'>>(jobs: readonly J[], direction?: Text): J[] {
  return sorted(jobs, direction, (job) =>
    job.date ? dayNumber(job.date) * DAY_MINUTES + (minutesOf(job.time) ?? 0) : OLDEST,
  )
}

// ---------------------------------------------------------------- proposals

export interface ListedProposal {
  status?: Text
  proposalNumber?: string | number | null
  customer?: { name?: Text } | null
  serviceDescription?: Text
  createdDate?: DateLike
  /** Local midnight of the last valid day. */
  validUntil?: DateLike
  convertedToJobId?: unknown
}

export function filterProposals<P extends ListedProposal>(proposals: readonly P[], options: ListOptions = {}): P[] {
  const status = chip(options.status)
  const found = search(options.query)
  return proposals.filter(
    (proposal) =>
      (!status || proposal.status === status) &&
      found(proposal.proposalNumber, proposal.customer?.name, proposal.serviceDescription),
  )
}

export function countProposals(proposals: readonly Pick<ListedProposal, 'status'>[]) {
  return count(proposals, PROPOSAL_STATUSES, (proposal) => proposal.status)
}

export function sortProposals<P extends Pick<ListedProposal, 'createdDate'>>(
  proposals: readonly P[],
  direction?: Text,
): P[] {
  return sorted(proposals, direction, (proposal) => timeOf(proposal.createdDate))
}

/** Only an offer that still waits for an answer expires, and not before its last valid day is over. */
export function proposalExpired(proposal: ListedProposal, today: Date): boolean {
  if (!proposal.validUntil || proposal.convertedToJobId) return false
  if (proposal.status !== 'Draft' && proposal.status !== 'Sent') return false
  return proposal.validUntil < new Date(today.getFullYear(), today.getMonth(), today.getDate())
}

// ---------------------------------------------------------------- payments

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

export function filterPayments<R extends PaymentListRow>(rows: readonly R[], options: PaymentOptions = {}): R[] {
  const status = chip(options.status)
  const { from, to, method } = options
  const end = to && new Date(to.getFullYear(), to.getMonth(), to.getDate(), 23, 59, 59, 999)
  const found = search(options.query)
  return rows.filter((row) => {
    if (status && (status === PAST_DUE ? !row.pastDue : row.status !== status)) return false
    if ((from || end) && !row.hasPayments) return false
    if (from && timeOf(row.last) < from.getTime()) return false
    if (end && timeOf(row.last) > end.getTime()) return false
    if (method && !row.methods?.includes(method)) return false
    return found(row.jobNumber, row.paymentNumber, row.customerName)
  })
}

/** A past-due row counts twice: as past due and under its payment status. */
export function countPayments(rows: readonly Pick<PaymentListRow, 'status' | 'pastDue'>[]) {
  const pastDue = rows.filter((row) => row.pastDue).length
  return { ...count(rows, PAYMENT_STATUSES, (row) => row.status), [PAST_DUE]: pastDue }
}

export function sortPayments<R extends Pick<PaymentListRow, 'last'>>(rows: readonly R[], direction?: Text): R[] {
  return sorted(rows, direction, (row) => timeOf(row.last))
}

// ---------------------------------------------------------------- shared by the lists

/** The chosen chip, or nothing for "all". */
function chip(value: Text): string {
  return value && value !== 'all' ? value : ''
}

/** A test of one record's fields. They are folded as one text, which costs a fraction of folding each. */
function search(query: Text): (...fields: unknown[]) => boolean {
  const wanted = fold(query)
  if (!wanted) return () => true
  return (...fields) => fold(fields.join('\n')).includes(wanted)
}

function count<T, K extends string>(records: readonly T[], keys: readonly K[], keyOf: (record: T) => Text) {
  const counts = Object.fromEntries([['all', records.length], ...keys.map((key) => [key, 0])]) as Record<
    K | 'all',
    number
  >
  for (const record of records) {
    const key = keys.find((each) => each === keyOf(record))
    if (key) counts[key]++
  }
  return counts
}

const DAY_MINUTES = 1440
/** Records without a date come before all others. */
const OLDEST = Number.MIN_SAFE_INTEGER

function timeOf(date: DateLike): number {
  return date ? date.getTime() : OLDEST
}

/** A sorted copy, newest first unless asked for "asc"; equal records keep their order. Keys are worked out once. */
function sorted<T>(records: readonly T[], direction: Text, keyOf: (record: T) => number): T[] {
  const sign = direction === 'asc' ? 1 : -1
  return records
    .map((record) => ({ record, key: sign * keyOf(record) }))
    .sort((a, b) => a.key - b.key)
    .map(({ record }) => record)
}
