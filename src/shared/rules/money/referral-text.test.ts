/*
 * Checks the sentences about one customer, `me`, on either side of a referral.
 */
import { expect, it } from 'vitest'
import { referralText } from './referral-text.ts'

const by = (referrer_customer_id: string, referred_customer_id: string, status = 'pending') => ({
  referrer_customer_id,
  referred_customer_id,
  status,
})

// A rewarded referral counts as made but not as pending, so three made can leave two rewards.
// Cancelled ones count on neither side, and an unknown referrer is "a customer".
it.each([
  [[], ''],
  [[by('me', 'a')], 'Referred 1 customer · 1 reward pending.'],
  [[by('me', 'a', 'rewarded'), by('me', 'b'), by('me', 'c')], 'Referred 3 customers · 2 rewards pending.'],
  [[by('ann', 'me', 'rewarded'), by('me', 'a', 'rewarded')], 'Referred by Ann. Referred 1 customer.'],
  [[by('gone', 'me')], 'Referred by a customer.'],
  [[by('me', 'a', 'cancelled'), by('ann', 'me', 'cancelled')], ''],
])('tells who brought whom', (referrals, text) => {
  expect(referralText('me', referrals, (id) => (id === 'ann' ? 'Ann' : undefined))).toBe(text)
})
