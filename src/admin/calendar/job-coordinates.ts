import { db } from '../../shared/business/backend.ts'
import { jobPlace } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { records, SHOPS } from '../../shared/business/store.ts'
import { geocode } from '../../shared/platform/maps.ts'
import { type Point, pointOf } from '../../shared/rules/jobs/place.ts'

/** Finds where jobs are, once for each address: what was found is kept with the job, or with the shop of the job. */

/** What the service said about addresses, as long as the page lives: a long list must not use up the day's allowance. */
const known = new Map<string, Point | 'unknown'>()
/** Addresses that it did not answer for. */
let silent = new Set<string>()

export function forgetFailures(): void {
  silent = new Set()
}

export function jobPoint(job: JobRecord): Point | null {
  const found = known.get(jobPlace(job).address)
  return pointOf(job, SHOPS) ?? (found === 'unknown' ? null : (found ?? null))
}

export function isToBeFound(job: JobRecord): boolean {
  const { address } = jobPlace(job)
  return Boolean(address) && !known.has(address) && !silent.has(address) && !jobPoint(job)
}

/** Answers whether the service did. */
export async function findJobPoint(job: JobRecord): Promise<boolean> {
  const { kind, address } = jobPlace(job)
  const point = await findPoint(address)
  // The job may have moved while the service was looking.
  if (point && jobPlace(job).address === address) {
    if (kind === 'shop') await keepWithShop(job.shopId!, address, point)
    else await keepWithJob(job, address, point)
  }
  return known.has(address)
}

export async function findPoint(address: string): Promise<Point | null> {
  if (!address || silent.has(address)) return null
  // A question from before the failures were forgotten does not count among the new ones.
  const failures = silent
  const answer = known.get(address) ?? (await geocode(address))
  if (answer) known.set(address, answer)
  else failures.add(address)
  return answer === 'unknown' ? null : answer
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
