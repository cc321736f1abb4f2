import { db } from '../../shared/business/backend.ts'
import { jobPlace } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { records, SHOPS } from '../../shared/business/store.ts'
import { geocode } from '../../shared/platform/maps.ts'
import { type Point, pointOf } from '../../shared/rules/jobs/place.ts'

/** Finds where jobs are, once for each address: what was found is kept with the job, or with the shop of the job. */

/** Addresses that the maps service does not know, or did not answer for. */
let failed = new Set<string>()

export function forgetFailures(): void {
  failed = new Set()
}

export const jobPoint = (job: JobRecord) => pointOf(job, SHOPS)

export function isToBeFound(job: JobRecord): boolean {
  const { address } = jobPlace(job)
  return Boolean(address) && !failed.has(address) && !jobPoint(job)
}

export async function findJobPoint(job: JobRecord): Promise<void> {
  const { kind, address } = jobPlace(job)
  const point = await findPoint(address)
  // The job may have moved while the service was looking.
  if (!point || jobPlace(job).address !== address) return
  if (kind === 'shop') await keepWithShop(job.shopId!, address, point)
  else await keepWithJob(job, address, point)
}

export async function findPoint(address: string): Promise<Point | null> {
  if (!address || failed.has(address)) return null
  // A question from before the failures were forgotten does not count among the new ones.
  const failures = failed
  const point = await geocode(address)
  if (!point) failures.add(address)
  return point
}

async function keepWithJob(job: JobRecord, address: string, { lat, lng }: Point): Promise<void> {
  Object.assign(job, { lat, lng, geocodedAddress: address })
  const { error } = await records.jobs.write(job.id, async () =>
    db.from('jobs').update({ lat, lng, geocoded_address: address }).eq('id', job.id),
  )
  if (error) console.error('[Supabase] Failed to save job coordinates:', error)
}

async function keepWithShop(id: string, address: string, { lat, lng }: Point): Promise<void> {
  Object.assign(records.shops.get(id)!, { lat, lng })
  const { error } = await records.shops.write(id, async () =>
    // Somebody else may have moved the shop meanwhile.
    db.from('shops').update({ lat, lng }).eq('id', id).eq('address', address),
  )
  if (error) console.warn('[Supabase] shop coordinates not saved:', error.message)
}
