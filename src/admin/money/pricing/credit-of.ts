import { db } from '../../../shared/business/backend.ts'
import { creditBalance } from '../../../shared/money/money-calls.ts'
import { rowsOf } from '../../../shared/platform/rows.ts'
import { KeptAnswers } from '../../core/kept-answers.ts'

/** Older entries only count in the balance. */
const MOST_ENTRIES = 20

/** What the business owes a customer, and whom they brought. Whoever changes it says so: `creditOf.outdate`. */
export const creditOf = new KeptAnswers(
  async (id) => {
    const entries = db.from('customer_credits').select('id,amount,reason,created_at').eq('customer_id', id)
    const referrals = db.from('customer_referrals').select('status,referred_customer_id,referrer_customer_id')
    const [balance, newest, referred] = await Promise.all([
      creditBalance(id),
      entries.order('created_at', { ascending: false }).limit(MOST_ENTRIES),
      referrals.or(`referred_customer_id.eq.${id},referrer_customer_id.eq.${id}`).order('created_at'),
    ])
    return { balance, entries: rowsOf(newest), referrals: rowsOf(referred) }
  },
  ['customers'],
)
