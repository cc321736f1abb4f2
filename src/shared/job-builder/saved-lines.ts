import type { JobRecord } from '../business/records/job.ts'
import { packageLabel } from '../rules/catalog-names.ts'
import { toCents } from '../rules/cents.ts'
import { legacyItems } from '../rules/job-items.ts'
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
  const items = job.items.length ? job.items.map((line) => ({ ...line })) : legacyLines(job)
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
  })

/** Tells whether lines are still the same. Their rows get new ids with every save. */
export const linesKey = ({ items }: LinesState) =>
  JSON.stringify(items.map((item) => [item.vehicle_id, item.kind, packageLabel(item.name), item.qty, item.unit_price]))

export function savedProblems(state: SavedLines, seesPrices: boolean): Record<string, string> {
  const { override } = state
  const isPriced = !override || (override.price !== null && override.price >= 0)
  return { ...lineProblems(state, seesPrices), ...(!isPriced && { 'jb-override-price': 'Enter the total price.' }) }
}

/** The columns that hold the price; both are empty while the lines decide. */
export function overrideColumns({ override }: SavedLines) {
  return {
    price_override: override?.price == null ? null : override.price / 100,
    price_override_reason: override?.reason.trim() || null,
  }
}
