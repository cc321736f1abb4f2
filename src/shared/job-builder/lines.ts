import { catalogOfLines } from '../business/package-names.ts'
import { findCustomer } from '../business/store.ts'
import type { Row } from '../platform/database.ts'
import { packageLabel } from '../rules/catalog/catalog-names.ts'
import { type CatalogPick, itemsTotals, type JobLineItem, newItem } from '../rules/jobs/job-items.ts'
import { round2, toCents } from '../rules/values/cents.ts'
import { priceProblem } from '../rules/values/limits.ts'
import { newId } from '../rules/values/new-id.ts'

/** The lines of a job while they are put together, each for one of the customer's vehicles or for none. */
export interface LinesState {
  customerId: string | null
  /** The chosen vehicles in the order in which they are shown. */
  vehicles: string[]
  items: BuilderLine[]
}

/** New lines get their ids here, so that a save that is tried again makes no second ones. */
export type BuilderLine = JobLineItem & { id: string }

/** Of one service on one line. */
export const MOST = 99

export const vehiclesOf = (state: LinesState): Row<'vehicles'>[] => findCustomer(state.customerId)?.vehicles ?? []

/** The catalog's price holds as it is today; no later sale or change of it moves the line. */
export function addLine(state: LinesState, pick: CatalogPick, vehicleId: string | null): BuilderLine {
  const vehicle = vehiclesOf(state).find(({ id }) => id === vehicleId)
  const item = { ...newItem(catalogOfLines(), pick, vehicle), id: newId(), vehicle_id: vehicleId }
  state.items.push(item)
  return item
}

export function removeLine(state: LinesState, { id }: BuilderLine): void {
  state.items = state.items.filter((other) => other.id !== id)
}

/** Cents as a money field hands them on: null while it is empty, NaN while nobody can tell. */
export function setPrice(item: JobLineItem, cents: number | null): void {
  item.unit_price = cents === null || Number.isNaN(cents) ? null : cents / 100
}

export function setQty(item: JobLineItem, qty: number): void {
  item.qty = Math.min(MOST, Math.max(1, qty))
}

/** Vehicles that were chosen before stay in front. The lines of those left out go with them. */
export function chooseVehicles(state: LinesState, ids: readonly string[]): void {
  const kept = state.vehicles.filter((id) => ids.includes(id))
  const gone = state.vehicles.filter((id) => !ids.includes(id))
  state.vehicles = [...kept, ...ids.filter((id) => !kept.includes(id))]
  state.items = state.items.filter(({ vehicle_id }) => !vehicle_id || !gone.includes(vehicle_id))
}

export function totalOf({ items }: LinesState): number {
  const { subtotal, addonsTotal } = itemsTotals(items)
  return round2(subtotal + addonsTotal)
}

/** Messages by the id of the control that they belong to. */
export function lineProblems({ items }: LinesState, seesPrices: boolean): Record<string, string> {
  if (!items.length) return { 'jb-add-service': 'Add a service.' }
  const problemOf = ({ unit_price: price }: BuilderLine) =>
    price === null ? 'Set a price.' : priceProblem(toCents(price))
  const wrong = items.filter(problemOf)
  if (seesPrices) return Object.fromEntries(wrong.map((item) => [priceId(item), problemOf(item)]))
  // Without price fields only another service, or somebody else, can help.
  const [first] = wrong
  return first ? { 'jb-add-service': `${packageLabel(first.name)} has no price for this vehicle.` } : {}
}

export const priceId = ({ id }: BuilderLine) => `jb-price-${id}`

/** What the back end stores. Whether a line is taxed is for its catalog to say. */
export function linesOf({ items }: LinesState) {
  return items.map(({ taxable, legacy, ...line }) => line)
}
