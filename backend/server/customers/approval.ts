import type { Call } from '../../functions/call.ts'
import { businessOf } from '../../functions/lib/business.ts'

/** The service has looked at a business's application. */
export async function approval({ db, body }: Call) {
  const { business_id } = await businessOf(db, body.businessId)
  await db.query(`update business_settings set status = 'approved' where business_id = $1`, [business_id])
  return {}
}
