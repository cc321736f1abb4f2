import type { JobPayment } from '../money/job-balance.ts'
import type { JobCharge, JobDiscount } from '../money/job-totals.ts'

/**
 * One job's money from its first lines to a refund, for tests only: a taxable detail of $240 and $40 of untaxed pet hair,
 * 10 % off by code, a $25 travel fee, 8 % tax. The amounts are what the database works out.
 */

const lines = { subtotal: 280, addonsTotal: 0, discounts: [] as JobDiscount[], charges: [] as JobCharge[] }
const code = { id: 'code', source: 'code', kind: 'percent', name: 'SPRING10', amount: 28 }
const refundLine = { id: 'refund', source: 'manual', kind: 'refund', name: 'Refund', amount: 28.08 }
const fee = { id: 'fee', kind: 'fee', name: 'Travel fee', mode: 'fixed', value: 25, amount: 25 }
const tax = (amount: number) => ({ id: 'tax', kind: 'tax', name: 'Tax', mode: 'percent', value: 8, amount })

const deposit: JobPayment = { label: 'Deposit', amount: 74 }
const onSite: JobPayment[] = [
  { label: 'Balance', amount: 221.99 },
  { label: 'Tip', amount: 20 },
]
const refund: JobPayment = { label: 'Refund', amount: -30 }

const priced = { ...lines, discounts: [code], charges: [tax(18.99), fee], total: 295.99 }

export const moneyExample = {
  lines: { ...lines, total: 280, payments: [] as JobPayment[] },
  withCode: { ...lines, discounts: [code], total: 252, payments: [] as JobPayment[] },
  priced: { ...priced, payments: [] as JobPayment[] },
  depositPaid: { ...priced, payments: [deposit] },
  settled: { ...priced, payments: [deposit, ...onSite] },
  priceLowered: {
    ...lines,
    discounts: [code, refundLine],
    charges: [tax(17.07), fee],
    total: 265.99,
    payments: [deposit, ...onSite, refund],
  },
  owedAgain: { ...priced, payments: [deposit, ...onSite, refund] },
}
