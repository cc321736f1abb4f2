import type { JobRecord } from '../../../shared/business/records/job.ts'
import { activeRows, packageRows } from '../../../shared/rules/catalog/packages.ts'
import { fittingRow, type PriceList } from '../../../shared/rules/jobs/job-items.ts'
import { round2 } from '../../../shared/rules/values/cents.ts'
import { typeToday } from '../../../shared/rules/vehicles/priced-type.ts'
import {
  ALL_FLAT_ADDONS,
  JOB_CATALOG,
  type LegacyCategory,
  type LegacyPackage,
  legacyCategory,
  machineWaxPrice,
} from '../../legacy-catalog.ts'

/** What is chosen from the fixed catalog for a job from before lines existed, and what it comes to. */

export const WAX = 'Machine Wax'

export interface ServiceChoice {
  category: LegacyCategory
  /** Of the full detail alone. */
  package: string
  vehicle: string
  /** Names; the wax is one of them. */
  addons: Set<string>
}

type LegacyJob = Pick<JobRecord, 'category' | 'service' | 'vehicleType' | 'addons' | 'vehicleIds'>

export function choiceOf(job: LegacyJob): ServiceChoice {
  const category = legacyCategory(job.category)
  const { packages } = JOB_CATALOG[category]
  const known = packages.find(({ label }) => label === job.service) ?? packages[0]
  const choice = { category, package: known?.key ?? '', vehicle: typeToday(job.vehicleType), addons: new Set<string>() }
  const names = new Set(ALL_FLAT_ADDONS.map(({ name }) => name).concat(WAX))
  for (const { name } of job.addons) if (names.has(name)) choice.addons.add(name)
  return withVehicle(choice)
}

export const packageOf = (choice: ServiceChoice): LegacyPackage | undefined => {
  const { packages } = JOB_CATALOG[choice.category]
  return packages.find(({ key }) => key === choice.package) ?? packages[0]
}

/** Vehicles are named differently in each list; one that is not in the new list gives way to its first. */
export function withVehicle(choice: ServiceChoice): ServiceChoice {
  const vehicles = packageOf(choice)?.vehicles ?? []
  const isThere = vehicles.some(({ label }) => label === choice.vehicle)
  return isThere ? choice : { ...choice, vehicle: vehicles[0]?.label ?? '' }
}

export const serviceName = (choice: ServiceChoice) =>
  choice.category === 'full' ? (packageOf(choice)?.label ?? '') : JOB_CATALOG[choice.category].label

/** The lines that the job gets, in the order of the sheet. */
export function choiceLines(choice: ServiceChoice, vehicleId: string | null) {
  const base = packageOf(choice)?.vehicles.find(({ label }) => label === choice.vehicle)?.price ?? 0
  const wax = { name: WAX, price: machineWaxPrice(choice.vehicle) }
  const addons = [...ALL_FLAT_ADDONS, wax].filter(({ name }) => choice.addons.has(name))
  const line = (kind: 'service' | 'addon', name: string, unit_price: number) => ({
    kind,
    name,
    qty: 1,
    unit_price,
    vehicle_id: vehicleId,
  })
  return [line('service', serviceName(choice), base), ...addons.map(({ name, price }) => line('addon', name, price))]
}

/** Which row of the business's own catalog a line stands for: that one knows its tax and its commission. */
export function catalogRow(choice: ServiceChoice, { kind, name }: { kind: string; name: string }, catalog: PriceList) {
  if (kind === 'addon') return { addon_id: activeRows(catalog.addons).find((addon) => addon.name === name)?.id ?? null }
  const rows = packageRows(catalog.services, { package: packageOf(choice)?.key, category: choice.category })
  return { service_id: fittingRow(activeRows(rows), choice.vehicle)?.id ?? null }
}

export const choiceTotal = (choice: ServiceChoice) =>
  round2(choiceLines(choice, null).reduce((sum, { unit_price }) => sum + unit_price, 0))
