import type { JobRecord } from '../business/records/job.ts'
import { firstLineId, legacyItems } from '../rules/jobs/job-items.ts'
import { toCents } from '../rules/values/cents.ts'
import { type LinesState, lineProblems } from './lines.ts'

/** The lines of a saved job while they are edited, and the price that may hold in place of their total. */
export interface SavedLines extends LinesState {
  override: Override | null
}

interface Override {
  /** Cents as typed. */
  price: number | null
  reason: string
}

export function savedLines(job: JobRecord): SavedLines {
  const items = (job.items.length ? job.items : legacyLines(job)).map((line) => ({ ...line }))
  const { priceOverride } = job
  return {
    customerId: job.customerId,
    vehicles: [...new Set(items.flatMap(({ vehicle_id }) => vehicle_id ?? []))],
    items: items as LinesState['items'],
    override: priceOverride && {
      price: toCents(priceOverride.overridePrice),
      reason: priceOverride.reason,
    },
  }
}

const legacyLines = (job: JobRecord) =>
  legacyItems({
    package: job.service,
    category: job.category,
    subtotal: job.subtotal,
    addons_total: job.addonsTotal,
    job_addons: job.addons,
    service_id: job.serviceId,
    vehicle_id: job.vehicleIds[0],
  }).map((line, at) => ({ ...line, id: firstLineId(job.id, at) }))

export function savedProblems(state: SavedLines, seesPrices: boolean): Record<string, string> {
  const { override } = state
  const isPriced = !override || (override.price !== null && override.price >= 0)
  return { ...lineProblems(state, seesPrices), ...(!isPriced && { 'jb-override-price': 'Enter the total price.' }) }
}

/** In dollars; null while the lines decide, or nobody can tell yet. */
export function totalByHand({ override }: SavedLines): number | null {
  const price = override?.price ?? Number.NaN
  return Number.isNaN(price) ? null : price / 100
}

/** The columns that hold the price; both are empty while the lines decide. */
export function overrideColumns({ override }: SavedLines) {
  return {
    price_override: override?.price == null ? null : override.price / 100,
    price_override_reason: override?.reason.trim() || null,
  }
}
