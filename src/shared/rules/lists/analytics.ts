import { type KnownPackage, nameAlone } from '../catalog/packages.ts'
import { STATUSES } from '../jobs/job-status.ts'
import { CAME_IN_BEFORE } from '../money/payment-methods.ts'
import { datePlusDays } from '../time/days.ts'
import { weekStartDate } from '../time/week.ts'
import { num, round2 } from '../values/cents.ts'

/** The figures of the Analytics view, worked out from what the console holds in memory. */

export const RANGES = ['week', 'month', 'd30', 'd90', 'year'] as const
export type RangeKey = (typeof RANGES)[number]

export const RANGE_LABEL: Record<RangeKey, string> = {
  week: 'This week',
  month: 'This month',
  d30: 'Last 30 days',
  d90: 'Last 90 days',
  year: 'This year',
}

export const STATUS_ORDER = STATUSES

/** From `start` up to, not including, `end`; both are local midnights. */
export interface AnalyticsRange {
  key: RangeKey
  start: Date
  end: Date
}

export interface AnalyticsPayment {
  amount?: number | null
  method?: string | null
  date?: Date | null
}

export interface AnalyticsJob {
  date?: Date | null
  status?: string | null
  total?: number | null
  service?: string | null
  serviceId?: string | null
  category?: string | null
  customerId?: string | null
  customer?: { name?: string | null; email?: string | null } | null
  payments?: readonly AnalyticsPayment[] | null
  discounts?: readonly { amount?: number | null }[] | null
}

export interface AnalyticsProposal {
  createdDate?: Date | null
  status?: string | null
}

const DAY_MS = 86_400_000
const yearStart = (date: Date, years = 0) => new Date(date.getFullYear() + years, 0, 1)
const monthStart = (date: Date, months = 0) => new Date(date.getFullYear(), date.getMonth() + months, 1)
const dayCount = (start: Date, end: Date) => Math.round((end.getTime() - start.getTime()) / DAY_MS)

export function rangeFor(key: string, today: Date, weekStart: string): AnalyticsRange {
  const tomorrow = datePlusDays(today, 1)
  switch (key) {
    case 'week': {
      const start = weekStartDate(today, weekStart)
      return { key, start, end: datePlusDays(start, 7) }
    }
    case 'month':
      return { key, start: monthStart(today), end: monthStart(today, 1) }
    case 'year':
      return { key, start: yearStart(today), end: yearStart(today, 1) }
    case 'd90':
      return { key, start: datePlusDays(today, -89), end: tomorrow }
    default:
      return { key: 'd30', start: datePlusDays(today, -29), end: tomorrow }
  }
}

function startBefore({ key, start, end }: AnalyticsRange): Date {
  if (key === 'month') return monthStart(start, -1)
  if (key === 'year') return yearStart(start, -1)
  return datePlusDays(start, -dayCount(start, end))
}

/**
 * The period to compare with. One that is still running is compared with as many days of the one before: the first
 * five days of October with the first five of September.
 */
export function previousRange(range: AnalyticsRange, today?: Date | null): AnalyticsRange {
  const start = startBefore(range)
  const previous = { key: range.key, start, end: range.start }
  if (!today) return previous
  const tomorrow = datePlusDays(today, 1)
  if (tomorrow >= range.end) return previous
  const sameLength = datePlusDays(start, dayCount(range.start, tomorrow))
  return sameLength < previous.end ? { ...previous, end: sameLength } : previous
}

const timeOf = (date: unknown) => (date instanceof Date ? date.getTime() : Number.NaN)

interface Dated {
  at: number
}

/** In the order of time, so that a period is one piece of the list. What has no date is in none. */
const inOrder = <T extends Dated>(entries: T[]): T[] =>
  entries.filter(({ at }) => !Number.isNaN(at)).sort((a, b) => a.at - b.at)

function within<T extends Dated>(entries: readonly T[], { start, end }: { start: Date; end: Date }): T[] {
  return entries.slice(firstSince(entries, start.getTime()), firstSince(entries, end.getTime()))
}

/** Where the entries of `moment` and later begin. */
function firstSince(entries: readonly Dated[], moment: number): number {
  let [from, to] = [0, entries.length]
  while (from < to) {
    const middle = (from + to) >> 1
    if (entries[middle]!.at < moment) from = middle + 1
    else to = middle
  }
  return from
}

export function inRange(date: unknown, { start, end }: { start: Date; end: Date }): boolean {
  const at = timeOf(date)
  return at >= start.getTime() && at < end.getTime()
}

/** What the figures need of jobs, and nothing else. */
interface Entries {
  jobs: { at: number; status: string; total: number; service: KnownPackage; discounts: number }[]
  /** What brought money in. */
  payments: { at: number; amount: number; method: string; customer: string; payer: string }[]
  /** When each customer had their first job, cancelled ones aside. */
  firstJobs: Dated[]
}

/** Couples share a mail address, and strangers a name. */
const customerKey = ({ customerId, customer }: AnalyticsJob) =>
  customerId || (customer?.email || customer?.name || '').toLowerCase()

function readEntries(jobs: readonly AnalyticsJob[]): Entries {
  const firstJobs = new Map<string, Dated>()
  for (const { status, date, ...job } of jobs) {
    const at = timeOf(date)
    const key = customerKey(job)
    if (status === 'Cancelled' || !key) continue
    if (at < (firstJobs.get(key)?.at ?? Number.POSITIVE_INFINITY)) firstJobs.set(key, { at })
  }
  return {
    jobs: inOrder(
      jobs.map(({ date, status, total, service, serviceId, category, discounts }) => ({
        at: timeOf(date),
        status: status ?? '',
        total: num(total),
        service: { serviceId, package: service || 'Other', category },
        discounts: sum(discounts ?? [], ({ amount }) => amount),
      })),
    ),
    payments: inOrder(
      jobs.flatMap(({ customerId, customer, payments }) =>
        (payments ?? [])
          .filter(({ method }) => !CAME_IN_BEFORE.has(method))
          .map(({ date, amount, method }) => ({
            at: timeOf(date),
            amount: num(amount),
            method: method || 'Other',
            customer: customer?.name || 'Unknown',
            payer: customerId || customer?.name || '',
          })),
      ),
    ),
    firstJobs: inOrder([...firstJobs.values()]),
  }
}

const known = new WeakMap<readonly AnalyticsJob[], Entries>()

/** The figures go through all jobs a dozen times. Those of a frozen list stay as they are, and are read only once. */
function entriesOf(jobs: readonly AnalyticsJob[]): Entries {
  const entries = known.get(jobs) ?? readEntries(jobs)
  if (Object.isFrozen(jobs)) known.set(jobs, entries)
  return entries
}

/** Revenue is what was done; the calendar counts planned work as well (`isPlanned`). */
const isCompleted = ({ status }: { status?: string | null }) => status === 'Completed'

const completedIn = (jobs: readonly AnalyticsJob[], range: AnalyticsRange) =>
  within(entriesOf(jobs).jobs, range).filter(isCompleted)

const collectedIn = (jobs: readonly AnalyticsJob[], range: AnalyticsRange) => within(entriesOf(jobs).payments, range)

const sum = <T>(entries: readonly T[], amount: (entry: T) => unknown) =>
  round2(entries.reduce((total, entry) => total + num(amount(entry)), 0))

function acceptanceIn(proposals: readonly AnalyticsProposal[], range: AnalyticsRange): number | null {
  let accepted = 0
  let decided = 0
  for (const { status, createdDate } of proposals) {
    if ((status !== 'Accepted' && status !== 'Declined') || !inRange(createdDate, range)) continue
    decided += 1
    if (status === 'Accepted') accepted += 1
  }
  return decided ? Math.round((accepted / decided) * 100) : null
}

export interface Kpis {
  revenue: number
  collected: number
  completed: number
  avgTicket: number
  newCustomers: number
  /** Percent of the decided estimates; null when none was decided. */
  acceptance: number | null
}

/** Revenue belongs to the day a job is scheduled for, collected money to the day it was paid. */
export function kpis(
  jobs: readonly AnalyticsJob[],
  proposals: readonly AnalyticsProposal[] | null | undefined,
  range: AnalyticsRange,
): Kpis {
  const completed = completedIn(jobs, range)
  const revenue = sum(completed, (job) => job.total)
  return {
    revenue,
    collected: sum(collectedIn(jobs, range), ({ amount }) => amount),
    completed: completed.length,
    avgTicket: completed.length ? round2(revenue / completed.length) : 0,
    newCustomers: within(entriesOf(jobs).firstJobs, range).length,
    acceptance: acceptanceIn(proposals ?? [], range),
  }
}

export interface Delta {
  pct: number
  dir: 'up' | 'down' | 'flat'
}

export function delta(current: number | null | undefined, previous: number | null | undefined): Delta | null {
  if (current == null || !previous) return null
  // Adding 0 turns a negative zero into a plain one.
  const pct = Math.round(((current - previous) / Math.abs(previous)) * 100) + 0
  return { pct, dir: pct > 0 ? 'up' : pct < 0 ? 'down' : 'flat' }
}

export interface Bucket {
  start: Date
  end: Date
  byWeek: boolean
  value: number
}

/** Revenue of completed jobs by day, or by week for more than a month. */
export function revenueSeries(jobs: readonly AnalyticsJob[], range: AnalyticsRange, weekStart: string): Bucket[] {
  const byWeek = dayCount(range.start, range.end) > 31
  const step = byWeek ? 7 : 1
  const first = byWeek ? weekStartDate(range.start, weekStart) : range.start
  const buckets: Bucket[] = []
  for (let start = first; start < range.end; start = datePlusDays(start, step)) {
    buckets.push({ start, end: datePlusDays(start, step), byWeek, value: 0 })
  }
  // Many jobs share a day, and days are slow to work out.
  for (const [at, total] of sums(completedIn(jobs, range), (job) => [job.at, job.total])) {
    const day = datePlusDays(new Date(at), 0)
    const bucket = buckets[Math.floor(dayCount(first, day) / step)]
    if (bucket) bucket.value = round2(bucket.value + total)
  }
  return buckets
}

export interface LabelledValue {
  label: string
  value: number
  /** Set on the row that folds the rest of a list; a row of its own may also be called "Other". */
  other?: true
}

export function jobsByStatus(jobs: readonly AnalyticsJob[], range: AnalyticsRange): LabelledValue[] {
  const counts = sums(within(entriesOf(jobs).jobs, range), ({ status }) => [status, 1])
  return STATUS_ORDER.map((label) => ({ label, value: counts.get(label) ?? 0 }))
}

type Pair = [label: string, value: number]

const byName = new Intl.Collator()

function sums<Entry, Key>(entries: readonly Entry[], read: (entry: Entry) => readonly [Key, number]): Map<Key, number> {
  const found = new Map<Key, number>()
  for (const entry of entries) {
    const [key, value] = read(entry)
    found.set(key, (found.get(key) ?? 0) + value)
  }
  return found
}

/** Sums by label, the largest first; nothing that sums up to zero or less. */
const ranked = (pairs: readonly Pair[]) => largestFirst([...sums(pairs, ([label, value]) => [label, num(value)])])

function largestFirst(pairs: readonly Pair[]): LabelledValue[] {
  return pairs
    .map(([label, value]) => ({ label, value: round2(value) }))
    .filter(({ label, value }) => label && value > 0)
    .sort((a, b) => b.value - a.value || byName.compare(a.label, b.label))
}

/** At most n rows, the last of which folds what does not fit. */
export function topN(pairs: readonly Pair[], n: number): LabelledValue[] {
  const all = ranked(pairs)
  if (all.length <= n) return all
  const rest = sum(all.slice(n - 1), (row) => row.value)
  return [...all.slice(0, n - 1), { label: 'Other', value: rest, other: true }]
}

export function topServices(
  jobs: readonly AnalyticsJob[],
  range: AnalyticsRange,
  n = 8,
  nameOf = nameAlone,
): LabelledValue[] {
  return topN(
    completedIn(jobs, range).map(({ service, total }) => [nameOf(service), total]),
    n,
  )
}

export function topCustomers(jobs: readonly AnalyticsJob[], range: AnalyticsRange, n = 10): LabelledValue[] {
  const payments = collectedIn(jobs, range)
  const names = new Map(payments.map(({ payer, customer }) => [payer, customer]))
  const paid = [...sums(payments, ({ payer, amount }) => [payer, amount])]
  return largestFirst(paid.map(([payer, amount]) => [names.get(payer) ?? '', amount])).slice(0, n)
}

export function paymentsByMethod(jobs: readonly AnalyticsJob[], range: AnalyticsRange): LabelledValue[] {
  return topN(
    collectedIn(jobs, range).map(({ method, amount }) => [method, amount]),
    6,
  )
}

export interface GiftCardOrder {
  created_at?: string | null
  amount?: number | null
  refunded_amount?: number | null
}

export function giftCardSales(orders: readonly GiftCardOrder[] | null | undefined, range: AnalyticsRange): number {
  const sold = (orders ?? []).filter(({ created_at }) => created_at && inRange(new Date(created_at), range))
  return sum(sold, (order) => num(order.amount) - num(order.refunded_amount))
}

export function discountsGiven(jobs: readonly AnalyticsJob[], range: AnalyticsRange): number {
  const given = within(entriesOf(jobs).jobs, range).filter(({ status }) => status !== 'Cancelled')
  return sum(given, ({ discounts }) => discounts)
}

/** The end of a chart's axis: the next round number. */
export function niceMax(value: number): number {
  if (!(value > 0)) return 1
  const power = 10 ** Math.floor(Math.log10(value))
  const step = [1, 2, 2.5, 5].find((nice) => value / power <= nice) ?? 10
  return power * step
}
