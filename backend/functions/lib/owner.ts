import type { Call } from '../call.ts'
import { type Business, businessOf } from './business.ts'
import { callerWith } from './people.ts'

/** The business of a request that only its Owner may make. */
export async function ownerOf(call: Call): Promise<Business> {
  const business = await businessOf(call.db, call.body.businessId)
  await callerWith(call, business.business_id, 'owner')
  return business
}
