import type { Db } from '../platform/client.ts'
import { exactly } from '../platform/rows.ts'
import type { Business } from '../shell/business-switch.ts'
import { sameAddress } from './account.ts'

/** The businesses the signed-in person works for. */
export async function findBusinesses(db: Db, email: string): Promise<Business[]> {
  const { data, error } = await db.rpc('my_businesses')
  if (!error && Array.isArray(data) && data.length > 0) return data as Business[]

  // An Owner whose only business is suspended is left out of that list, and still has to reach its message.
  const rows = await db.from('employees').select('role,is_active,business_id,email').ilike('email', exactly(email))
  if (rows.error) throw rows.error
  const own = rows.data.find((row) => row.is_active !== false && sameAddress(row.email, email))
  return own ? [{ business_id: own.business_id, role: own.role }] : []
}

/**
 * The one business to open without asking: the first of the wanted ones that is theirs. Null when they have to choose.
 * Wanted are the one in the address and the one that was last opened on the device: src/app/sign-in.ts.
 */
export function businessToOpen(list: Business[], wanted: (string | null | undefined)[]): Business | null {
  if (list.length === 1) return list[0] ?? null
  const find = (id: string | null | undefined) => list.find((business) => business.business_id === id)
  return wanted.map(find).find(Boolean) ?? null
}
