/*
 * Decides which jobs a calendar period shows, and adds up the time and money of a period's jobs.
 * `visibleJobs` tests the day first, then quotes, then the hide lists through `passesFilters`, and
 * last the assigned person. `periodTotals` and `lineItemBreakdown` do not filter by date or hide
 * list: they take the jobs they are given and leave out cancelled ones. Statuses are normalized
 * before they are compared, so stored spellings such as 'Pending' act as the status they stand
 * for. The duration and status rules are exported again from here, so callers can import them
 * along with the calendar's own.
 */
import { type Catalog, durationRule, type ServiceRow, type TimedJob } from '../catalog/job-duration.ts'
import { nameAlone } from '../catalog/packages.ts'
import { JOB_SOURCE } from '../jobs/job-source.ts'
import { normalizeStatus } from '../jobs/job-status.ts'
import { dayNumber } from '../time/days.ts'
import { num, round2 } from '../values/cents.ts'

/** What a calendar period shows and adds up to. */

export * from '../catalog/job-duration.ts'
export * from '../jobs/job-status.ts'

export interface HideLists {
  status: readonly string[]
  source: readonly string[]
  category: readonly string[]
}

export interface FilteredJob {
  status?: string | null
  source?: string | null
}

export interface DatedJob extends FilteredJob {
  date: Date
  assignedEmployeeIds?: readonly string[] | null
}

export interface PricedJob extends TimedJob {
  status?: string | null
  subtotal?: number | null
  addonsTotal?: number | null
  total?: number | null
  addons?: readonly { name?: string | null; price?: number | null; duration_minutes?: number | null }[] | null
  /** The job's priced lines. Jobs from before lines existed have one service and their add-ons. */
  items?:
    | readonly { name?: string | null; service_id?: string | null; qty?: number | null; unit_price?: number | null }[]
    | null
}

export function passesFilters<J extends FilteredJob>(
  job: J,
  hide?: HideLists | null,
  categoryOf?: ((job: J) => string) | null,
): boolean {
  if (!hide) return true
  // The list has to hold normalized names: 'Quote' hides a stored 'Pending', while 'Pending' in
  // the list would not.
  if (hide.status.includes(normalizeStatus(job.status))) return false
  // There are just two sources to hide: online booking, and the team for everything else, a
  // missing source included.
  if (hide.source.includes(job.source === JOB_SOURCE.booking ? JOB_SOURCE.booking : JOB_SOURCE.team)) return false
  // Categories have no effect without `categoryOf`, which is not called while the list is empty.
  return !(hide.category.length > 0 && categoryOf && hide.category.includes(categoryOf(job)))
}

/** How many of the three filter groups hide something. */
export function hiddenCount(hide?: HideLists | null): number {
  return hide ? [hide.status, hide.source, hide.category].filter((values) => values.length > 0).length : 0
}

export interface VisibleOptions<J> {
  start: Date
  end: Date
  showQuotes?: boolean
  hide?: HideLists | null
  categoryOf?: ((job: J) => string) | null
  /** `all`, `unassigned`, or an employee's local id. */
  assigned?: string | null
  /** Who of the assigned people is still on the job. */
  peopleOn?: (job: J) => readonly string[]
}

export function visibleJobs<J extends DatedJob>(
  jobs: readonly J[] | null | undefined,
  options: VisibleOptions<J>,
): J[] {
  const { hide, categoryOf, assigned } = options
  const first = dayNumber(options.start)
  const last = dayNumber(options.end)
  return (jobs ?? []).filter((job) => {
    const day = dayNumber(job.date)
    // Both ends are included, and a reversed range matches no day. Written as a negated test, it
    // also drops a job whose day number is NaN, since comparisons with NaN are false.
    if (!(day >= first && day <= last)) return false
    if (!options.showQuotes && normalizeStatus(job.status) === 'Quote') return false
    if (!passesFilters(job, hide, categoryOf)) return false
    if (!assigned || assigned === 'all') return true
    // An empty list from `peopleOn` stands and makes the job unassigned; only null or undefined
    // falls back to the stored ids.
    const people = options.peopleOn?.(job) ?? job.assignedEmployeeIds ?? []
    return assigned === 'unassigned' ? people.length === 0 : people.includes(assigned)
  })
}

export function formatHours(minutes: unknown): string {
  // Rounding comes before the split into hours, so 119.7 becomes 120 and reads '2h 0m', not '1h
  // 60m'.
  const whole = Math.max(0, Math.round(num(minutes)))
  return whole >= 60 ? `${Math.floor(whole / 60)}h ${whole % 60}m` : `${whole}m`
}

/**
 * Quotes and jobs without a status still count towards time and money; only cancelled ones do not.
 */
const counts = (job: { status?: string | null }) => normalizeStatus(job.status) !== 'Cancelled'

export function periodTotals(
  jobs: readonly PricedJob[] | null | undefined,
  services: readonly ServiceRow[] | null | undefined,
  catalog: Catalog,
): { total: number; minutes: number } {
  // The rule is built once from the services and catalog, then applied to each job in the loop.
  const durationOf = durationRule(services, catalog)
  let total = 0
  let minutes = 0
  for (const job of jobs ?? []) {
    if (!counts(job)) continue
    total += num(job.total)
    // A job whose duration is unknown adds no minutes, but its money is still counted.
    minutes += durationOf(job) ?? 0
  }
  return { total: round2(total), minutes }
}

export interface BreakdownRow {
  label: string
  qty: number
  amount: number
}

/** What the period's money was for. Tax, fees, discounts and prices set by hand meet in one row of adjustments. */
export function lineItemBreakdown(
  jobs: readonly PricedJob[] | null | undefined,
  nameOf = nameAlone,
): { rows: BreakdownRow[]; total: number } {
  const byLabel = new Map<string, BreakdownRow>()
  // Lines with the same label share one row, whichever job they come from. Amounts stay unrounded
  // here, so that rounding errors do not pile up over many jobs.
  const add = (label: string, amount: number, qty = 1) => {
    const row = byLabel.get(label)
    if (row) {
      row.qty += qty
      row.amount += amount
    } else {
      byLabel.set(label, { label, qty, amount })
    }
  }
  let adjustments = 0
  let total = 0
  for (const job of jobs ?? []) {
    if (!counts(job)) continue
    // A job with lines is broken down by them alone; adding its service and add-ons as well would
    // count the same money twice.
    if (job.items?.length) {
      for (const { name, service_id: serviceId, qty, unit_price } of job.items) {
        add(nameOf({ serviceId, package: name || 'Service' }), num(qty) * num(unit_price), num(qty))
      }
    } else {
      const { serviceId, service, category } = job
      add(nameOf({ serviceId, package: service || 'Service', category }), num(job.subtotal))
      for (const addon of job.addons ?? []) add(addon.name || 'Add-on', num(addon.price))
    }
    // This is what the total holds beyond subtotal and add-ons: 110.3 - 100.1 - 20.2 gives -10. It
    // uses the job's stored sums, so the rows match the total only where the lines or add-ons
    // agree with those sums.
    adjustments += num(job.total) - num(job.subtotal) - num(job.addonsTotal)
    total += num(job.total)
  }
  const rows = [...byLabel.values()].map((row) => ({ ...row, amount: round2(row.amount) }))
  const rest = round2(adjustments)
  if (rest !== 0) rows.push({ label: 'Adjustments & fees', qty: 1, amount: rest })
  // Sorting comes after the adjustments are pushed, so they take their place by amount, and a
  // negative rest falls behind the positive rows.
  return { rows: rows.sort((a, b) => b.amount - a.amount), total: round2(total) }
}
