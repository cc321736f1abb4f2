/*
 * Gives each payment status of a job the tone of its badge.
 */
import type { PaymentStatus } from '../rules/money/job-balance.ts'
import type { Tone } from '../ui/lists/badge.ts'

export const PAYMENT_TONES: Record<PaymentStatus, Tone> = {
  Unpaid: 'neutral',
  'Deposit Paid': 'warn',
  'Paid in Full': 'ok',
  Refunded: 'warn',
}
