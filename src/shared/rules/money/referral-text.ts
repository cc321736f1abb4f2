import { counted } from '../values/text.ts'

/**
 * Who sent whom to the business.
 * The database gives the rewards: backend/schema/procedures/referrals.sql.
 */

export interface Referral {
  status: string
  referred_customer_id: string
  referrer_customer_id: string
}

/** "Referred by Ann. Referred 2 customers · 1 reward pending." Empty for who has nothing to do with referrals. */
export function referralText(
  customerId: string,
  referrals: readonly Referral[],
  nameOf: (customerId: string) => string | undefined,
): string {
  const valid = referrals.filter(({ status }) => status !== 'cancelled')
  const by = valid.find(({ referred_customer_id }) => referred_customer_id === customerId)
  const made = valid.filter(({ referrer_customer_id }) => referrer_customer_id === customerId)
  const pending = made.filter(({ status }) => status === 'pending').length
  const sentences: string[] = []
  if (by) sentences.push(`Referred by ${nameOf(by.referrer_customer_id) || 'a customer'}.`)
  if (made.length) {
    const rewards = pending ? ` · ${counted(pending, 'reward')} pending` : ''
    sentences.push(`Referred ${counted(made.length, 'customer')}${rewards}.`)
  }
  return sentences.join(' ')
}
