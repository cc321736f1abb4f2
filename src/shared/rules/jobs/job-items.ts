import { packageLabel } from '../catalog/catalog-names.ts'
import { activeRows, type KnownPackage, type PackageNamer, type PackageRow, packageRows } from '../catalog/packages.ts'
import { inEffect, type PricedRow, type PriceInEffect } from '../catalog/price.ts'
import type { Day } from '../time/days.ts'
import { num } from '../values/cents.ts'
import { rowOfType, typeToday } from '../vehicles/priced-type.ts'
import { type KnownVehicle, vehicleNamer } from '../vehicles/told-apart.ts'
import { label, type VehicleName } from '../vehicles/vehicle-info.ts'

/** The priced lines of a job: made from the catalog, from older jobs and from bookings, then totalled and grouped. */

type Text = string | null | undefined
type Amount = number | string | null | undefined

export interface PricedService extends PricedRow, PackageRow {
  /** Empty for the package's single price. */
  vehicle_type?: Text
  duration_minutes?: Amount
  taxable?: boolean | null
}

export interface PricedAddon extends PricedRow {
  id?: Text
  name?: Text
  is_active?: boolean | null
  /** The price is settled per job. */
  price_varies?: boolean | null
  duration_minutes?: Amount
  taxable?: boolean | null
}

/** What lines are priced from. */
export interface PriceList {
  services?: readonly PricedService[] | null
  addons?: readonly PricedAddon[] | null
  /** Tells packages of one name apart, so that lines that are made of them say which one is meant. */
  nameOf?: PackageNamer
}

export interface CatalogPick extends KnownPackage {
  kind?: Text
  addonId?: Text
}

export interface JobLineItem {
  /** The stored row's id; never sent back. */
  id?: string
  kind: 'service' | 'addon'
  service_id: string | null
  addon_id: string | null
  name: string
  qty: number
  /** Null until someone enters a price. */
  unit_price: number | null
  list_price: number | null
  regular_price: number | null
  duration_minutes: number | null
  vehicle_id: string | null
  taxable?: boolean
  /** Made for a job saved before lines existed. */
  legacy?: true
}

/** What the sums read of a line; other readers load only some columns. */
export interface PricedLine {
  kind?: Text
  qty?: Amount
  unit_price?: Amount
  list_price?: Amount
  regular_price?: Amount
  duration_minutes?: Amount
}

const NO_PRICE: PriceInEffect = { price: null, regular: null, onSale: false }

export function priceInEffect(
  catalog: PriceList | null | undefined,
  pick: CatalogPick,
  vehicleType?: Text,
  day?: Day | null,
): PriceInEffect {
  if (pick.kind === 'addon') {
    const addon = addonOf(catalog, pick.addonId)
    return addon && !addon.price_varies ? inEffect(addon, day) : { ...NO_PRICE }
  }
  const row = fittingRow(activeRows(packageRows(catalog?.services, pick)), vehicleType)
  return row ? inEffect(row, day) : { ...NO_PRICE }
}

/** Null means that the price has to be asked for. */
export function listPrice(
  catalog: PriceList | null | undefined,
  pick: CatalogPick,
  vehicleType?: Text,
  day?: Day | null,
): number | null {
  return priceInEffect(catalog, pick, vehicleType, day).price
}

export function newItem(
  catalog: PriceList | null | undefined,
  pick: CatalogPick,
  vehicle?: { id?: Text; vehicle_type?: Text } | null,
  day?: Day | null,
): JobLineItem {
  const { price, regular } = priceInEffect(catalog, pick, vehicle?.vehicle_type, day)
  const priced = { unit_price: price, list_price: price, regular_price: regular, vehicle_id: vehicle?.id || null }
  if (pick.kind === 'addon') {
    const addon = addonOf(catalog, pick.addonId)
    return line('addon', addon?.name || '', { ...priced, addon_id: addon?.id || null })
  }
  // A package without a price for this vehicle still lends the line its name, its minutes and the link to the service.
  const rows = packageRows(catalog?.services, pick)
  const offered = activeRows(rows)
  const row = fittingRow(offered, vehicle?.vehicle_type) ?? byId(rows, pick.serviceId) ?? offered[0] ?? rows[0]
  return line('service', soldAs(catalog, row?.id, row?.package || pick.package || ''), {
    ...priced,
    service_id: row?.id || null,
    duration_minutes: amountOrNull(row?.duration_minutes),
  })
}

/** Nobody on the job, or with its invoice, sees the catalog's headings. */
function soldAs(catalog: PriceList | null | undefined, serviceId: Text, name: string): string {
  const told = catalog?.nameOf?.({ serviceId, package: name }) || name
  return told === packageLabel(name) ? name : told
}

export interface LegacyJob {
  package?: Text
  category?: Text
  subtotal?: Amount
  job_addons?: readonly { name?: Text; price?: Amount }[] | null
  addons_total?: Amount
  service_id?: Text
  vehicle_id?: Text
}

/** Jobs from before line items: a package, its add-ons, and what the add-on total holds beyond them. */
export function legacyItems(job: LegacyJob): JobLineItem[] {
  const common = { vehicle_id: job.vehicle_id || null, legacy: true as const }
  const addons = job.job_addons ?? []
  const items = [
    line('service', job.package || job.category || 'Service', {
      ...common,
      service_id: job.service_id || null,
      unit_price: lineCents(job.subtotal),
    }),
    ...addons.map((addon) => line('addon', addon.name || 'Add-on', { ...common, unit_price: lineCents(addon.price) })),
  ]
  const listed = addons.reduce((sum, addon) => sum + num(addon.price), 0)
  const rest = lineCents(num(job.addons_total) - listed)
  if (rest > HALF_CENT) items.push(line('addon', 'Add-ons', { ...common, unit_price: rest }))
  return items
}

/**
 * The ids that such a job's lines get when they are stored. They follow from the job's own, so that two people who edit it
 * at the same time make the same lines of it.
 */
export const firstLineId = (jobId: string, at: number) => at.toString(16).padStart(8, '0') + jobId.slice(8)

export interface BookedJob {
  service_id?: Text
  package?: Text
  category?: Text
  subtotal?: Amount
  addons_total?: Amount
  /** The regular price that the quote kept when the service was on sale. */
  service_regular_price?: Amount
  addons?: readonly { id?: Text; name?: Text; price?: Amount; regular_price?: Amount }[] | null
}

/** The lines of a booking always add up to the money that was booked. */
export function bookingItems(job: BookedJob, catalog?: PriceList | null): JobLineItem[] {
  const total = lineCents(job.addons_total)
  const service = line('service', soldAs(catalog, job.service_id, job.package || job.category || 'Service'), {
    ...bookedPrice(job.subtotal, job.service_regular_price),
    service_id: job.service_id || null,
    ...catalogFacts(byId(catalog?.services, job.service_id)),
  })
  const addons = (job.addons ?? []).map((addon) =>
    line('addon', addon.name || 'Add-on', {
      ...bookedPrice(addon.price, addon.regular_price),
      addon_id: addon.id || null,
      ...catalogFacts(addonOf(catalog, addon.id)),
    }),
  )
  const listed = addons.reduce((sum, addon) => lineCents(sum + num(addon.unit_price)), 0)
  const kept = listed > total + HALF_CENT ? [] : addons
  const rest = kept.length ? lineCents(total - listed) : total
  return [service, ...kept, ...(rest > HALF_CENT ? [line('addon', 'Add-ons', bookedPrice(rest))] : [])]
}

export function itemsTotals(items: readonly PricedLine[]): { subtotal: number; addonsTotal: number } {
  let subtotal = 0
  let addonsTotal = 0
  for (const item of items) {
    const amount = num(item.qty) * num(item.unit_price)
    if (item.kind === 'addon') addonsTotal += amount
    else subtotal += amount
  }
  return { subtotal: lineCents(subtotal), addonsTotal: lineCents(addonsTotal) }
}

export function itemsDuration(items: readonly PricedLine[]): number {
  return items.reduce((minutes, item) => minutes + num(item.qty) * num(item.duration_minutes), 0)
}

export function priceChanged(item: PricedLine): boolean {
  return amountOrNull(item.list_price) !== null && lineCents(item.unit_price) !== lineCents(item.list_price)
}

/** The regular amount to strike through, as long as the line really costs less. */
export function saleRegular(item: PricedLine): number | null {
  return above(item.regular_price, lineCents(item.unit_price))
}

export function vehicleLabel(vehicle: VehicleName | null | undefined): string {
  return label(vehicle)
}

export interface VehicleGroup<Line> {
  /** Null for the lines without a vehicle. */
  vehicle: { id: string; label: string; type: string } | null
  items: Line[]
}

/** Groups and lines keep the order in which they were entered. `vehicles` are all of the customer, to tell them apart. */
export function groupByVehicle<Line extends { vehicle_id?: Text; vehicle?: Text }>(
  items: readonly Line[],
  vehicles: readonly (KnownVehicle & { vehicle_type?: Text })[] | null | undefined,
): VehicleGroup<Line>[] {
  const groups = new Map<string, VehicleGroup<Line>>()
  const nameOf = vehicleNamer(vehicles)
  for (const item of items) {
    const id = item.vehicle_id || ''
    const deleted = (!id && item.vehicle) || ''
    const key = id || deleted
    let group = groups.get(key)
    if (!group) {
      const vehicle = byId(vehicles, id)
      const name = deleted || nameOf(vehicle)
      group = { vehicle: key ? { id, label: name, type: typeToday(vehicle?.vehicle_type) } : null, items: [] }
      groups.set(key, group)
    }
    group.items.push(item)
  }
  return [...groups.values()]
}

const HALF_CENT = 0.004

function lineCents(value: Amount): number {
  return Math.round(num(value) * 100 + 1e-9) / 100
}

function amountOrNull(value: Amount): number | null {
  return value === null || value === undefined || value === '' ? null : num(value)
}

/** The amount in cents when it lies above the price. */
function above(regular: Amount, price: number): number | null {
  const amount = lineCents(regular)
  return amountOrNull(regular) !== null && amount > price ? amount : null
}

const catalogFacts = (row: PricedService | PricedAddon | undefined) => ({
  duration_minutes: amountOrNull(row?.duration_minutes),
  taxable: row?.taxable !== false,
})

function bookedPrice(price: Amount, regular?: Amount) {
  const amount = lineCents(price)
  return { unit_price: amount, list_price: amount, regular_price: above(regular, amount) }
}

function line(kind: JobLineItem['kind'], name: string, given: Partial<JobLineItem>): JobLineItem {
  return {
    kind,
    service_id: null,
    addon_id: null,
    name,
    qty: 1,
    unit_price: null,
    list_price: null,
    regular_price: null,
    duration_minutes: null,
    vehicle_id: null,
    ...given,
  }
}

function byId<Row extends { id?: Text }>(rows: readonly Row[] | null | undefined, id: Text): Row | undefined {
  return id ? rows?.find((row) => row.id === id) : undefined
}

function addonOf(catalog: PriceList | null | undefined, id: Text): PricedAddon | undefined {
  return byId(catalog?.addons, id)
}

/** The price for this vehicle type, else the package's single price. */
export const fittingRow = (rows: readonly PricedService[], vehicleType: Text): PricedService | undefined =>
  rowOfType(rows, vehicleType) ?? rowOfType(rows, null)
