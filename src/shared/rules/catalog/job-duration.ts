import { labelOf, minutesOf } from '../time/clock.ts'
import { rowOfType } from '../vehicles/priced-type.ts'
import { type PackageRow, packageRows } from './packages.ts'

/** How long a job takes by its schedule or the catalog, and when it ends. Of a job on the page, `jobMinutes` tells it. */

export interface CatalogEntry {
  label: string
  /** `serviceId` is one row of the package. */
  packages?: ReadonlyMap<string, { label: string; serviceId?: string }>
}
/** Service categories by key, in the business's order. */
export type CategoryIndex = ReadonlyMap<string, CatalogEntry>

export interface TimedService extends PackageRow {
  vehicle_type?: string | null
  duration_minutes?: number | null
}

export interface TimedJob {
  plannedMinutes?: number | null
  service?: string | null
  serviceId?: string | null
  category?: string | null
  vehicleType?: string | null
  addons?: readonly { name?: string | null; duration_minutes?: number | null }[] | null
}

/** The category and package that a job's service text names; a category without packages answers for itself. */
export function resolveKeys(
  service: string,
  catalog: CategoryIndex,
): { category: string; package: string | null } | null {
  for (const [category, entry] of catalog) {
    if (entry.packages) {
      for (const [key, pack] of entry.packages) if (pack.label === service) return { category, package: key }
    } else if (entry.label === service) {
      return { category, package: null }
    }
  }
  return null
}

function mostFrequent(durations: readonly number[]): number | null {
  const counts = new Map<number, number>()
  for (const minutes of durations) counts.set(minutes, (counts.get(minutes) ?? 0) + 1)
  let best: number | null = null
  let bestCount = 0
  for (const [minutes, count] of counts) {
    if (count > bestCount || (count === bestCount && best !== null && minutes < best)) {
      best = minutes
      bestCount = count
    }
  }
  return best
}

/**
 * The duration rule over one catalog, for use on many jobs: what the catalog says for a service and a vehicle type is
 * looked up once.
 */
export function durationRule(
  services: readonly TimedService[] | null | undefined,
  catalog: CategoryIndex,
): (job: TimedJob) => number | null {
  const known = new Map<string, number | null>()

  const rowsOf = ({ service, serviceId, category }: TimedJob): readonly TimedService[] => {
    const rows = serviceId ? packageRows(services, { serviceId }) : []
    const keys = rows.length ? null : resolveKeys(service ?? '', catalog)
    if (!keys) return rows
    if (keys.package === null) return (services ?? []).filter((row) => row.category === keys.category)
    return packageRows(services, { package: keys.package, category: category || keys.category })
  }
  const lookUp = (job: TimedJob): number | null => {
    const pool = rowsOf(job).filter((row) => Number(row.duration_minutes) > 0)
    const vehicleType = job.vehicleType ?? ''
    const own = rowOfType(pool, vehicleType)
    return own ? Number(own.duration_minutes) : mostFrequent(pool.map((row) => Number(row.duration_minutes)))
  }

  return (job) => {
    if (typeof job.plannedMinutes === 'number' && job.plannedMinutes > 0) return job.plannedMinutes
    const key = [job.serviceId, job.category, job.service, job.vehicleType].join('\n')
    let minutes = known.get(key)
    if (minutes === undefined) {
      minutes = lookUp(job)
      known.set(key, minutes)
    }
    if (minutes === null) return null
    for (const addon of job.addons ?? []) {
      const extra = Number(addon.duration_minutes)
      if (extra > 0) minutes += extra
    }
    return minutes
  }
}

/** Minutes that a job takes, or null when neither its schedule nor the catalog tells. */
export function jobDurationMinutes(
  job: TimedJob,
  services: readonly TimedService[] | null | undefined,
  catalog: CategoryIndex,
): number | null {
  return durationRule(services, catalog)(job)
}

export function addMinutesToTime(label: string | null | undefined, minutes: number | null | undefined): string | null {
  const start = minutesOf(label)
  return start === null || typeof minutes !== 'number' || !(minutes >= 0) ? null : labelOf(start + minutes)
}
