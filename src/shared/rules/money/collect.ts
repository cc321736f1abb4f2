import { num, round2, toCents } from '../values/cents.ts'
import { percentText } from '../values/typed-amount.ts'
import { depositPercent, expectedDepositAmount } from './deposit.ts'
import { balanceDue, type PaidJob, totalPaid } from './job-balance.ts'

/** How much a payment on a job takes: the amounts to choose from, and what adjusting the job on site makes of them. */

export type AmountKey = 'deposit' | 'balance' | 'full' | 'custom'

/** What a payment is recorded as. */
export const PAYMENT_TYPES = {
  deposit: 'Deposit',
  balance: 'Balance',
  full: 'Full Payment',
  custom: 'Custom Payment',
} as const satisfies Record<AmountKey, string>

export interface AmountOption {
  key: AmountKey
  label: string
  /** Null for the amount that the person types. */
  amount: number | null
  /** Where the choice starts. */
  chosen: boolean
}

export function amountOptions(
  job: PaidJob,
  settings: { deposit_percentage?: unknown } | null | undefined,
): AmountOption[] {
  const custom: AmountOption = { key: 'custom', label: 'Custom amount', amount: null, chosen: false }
  if (totalPaid(job) > 0) {
    return [{ key: 'balance', label: 'Remaining balance', amount: balanceDue(job), chosen: true }, custom]
  }
  const total = round2(num(job.total))
  const amount = expectedDepositAmount(job, settings)
  const deposit: AmountOption = {
    key: 'deposit',
    label: `Deposit (${percentText(depositPercent(settings))}%)`,
    amount,
    chosen: false,
  }
  const full: AmountOption = { key: 'full', label: 'Full amount', amount: total, chosen: true }
  return amount > 0 && amount < total ? [deposit, full, custom] : [full, custom]
}

export interface ChosenAmount {
  option: AmountKey
  /** As typed: null for none, NaN for what is no amount. */
  cents: number | null
}

const centsOf = ({ amount }: AmountOption) => (amount === null ? null : toCents(amount))

const choiceOf = (option: AmountOption): ChosenAmount => ({ option: option.key, cents: centsOf(option) })

export const firstChoice = (options: readonly AmountOption[]) => choiceOf(options.find(({ chosen }) => chosen)!)

/** A typed amount stays when another is only to be typed. */
export function choose(key: AmountKey, options: readonly AmountOption[], { cents }: ChosenAmount): ChosenAmount {
  const option = options.find((one) => one.key === key)
  return { option: key, cents: (option && centsOf(option)) ?? cents }
}

const areSameAmounts = (one: readonly AmountOption[], other: readonly AmountOption[]) =>
  one.map(centsOf).join() === other.map(centsOf).join()

/** What stays chosen when the job's money changed meanwhile. A typed amount does, unless it is more than is due now. */
export function choiceAfterChange(
  choice: ChosenAmount,
  before: readonly AmountOption[],
  now: readonly AmountOption[],
): ChosenAmount {
  if (areSameAmounts(before, now)) return choice
  const option = now.find(({ key }) => key === choice.option)
  const offered = option?.amount != null ? choiceOf(option) : firstChoice(now)
  const isTyped = before.every((one) => one.key !== choice.option || centsOf(one) !== choice.cents)
  const isDue = Boolean(choice.cents) && now.some((one) => Number(choice.cents) <= (centsOf(one) ?? 0))
  return isTyped && isDue ? { option: option?.key ?? offered.option, cents: choice.cents } : offered
}

export interface CollectedJob extends PaidJob {
  subtotal?: unknown
  addonsTotal?: unknown
}

/** What was changed on site, before the payment. */
export interface CollectSheet {
  /** The price of the service that was done instead of the booked one. */
  servicePrice?: number | null
  charges?: readonly { amount?: unknown }[] | null
  /** Typed in place of the worked-out total. */
  override?: number | null
}

export interface CollectSummary {
  base: number
  /** What the job has beside its service. */
  addons: number
  charges: number
  /** Fees, tax, discounts and earlier payments: what lies between those above and the total. */
  difference: number
  total: number
}

export const bookedPrice = (job: CollectedJob) => num(job.subtotal) || num(job.total)

export function collectSummary(job: CollectedJob, { servicePrice, charges }: CollectSheet): CollectSummary {
  const booked = bookedPrice(job)
  const base = servicePrice ?? booked
  // A job without a service has its whole price as the base.
  const addons = num(job.subtotal) ? num(job.addonsTotal) : 0
  const added = round2((charges ?? []).reduce((sum, charge) => sum + num(charge.amount), 0))
  const total = balanceDue({ ...job, total: num(job.total) + added + base - booked })
  return { base, addons, charges: added, difference: round2(total - added - addons - base), total }
}

export function amountToCollect(job: CollectedJob, sheet: CollectSheet): number {
  const typed = round2(num(sheet.override))
  return typed > 0 ? typed : collectSummary(job, sheet).total
}
