import { formatNumber, get } from './locale.ts'
import { digits } from './text.ts'
import { isWhole } from './typed-amount.ts'

/** What number fields take. A field's limits stand in one place, for its check, its message and what is stored: with its subject. */

export interface WholeLimits {
  least: number
  most: number
  /** What an empty field means; left out for one that has to be filled in. */
  empty?: number | null
  /** What is counted, for the message: "days". */
  unit?: string
  /** What to say of anything else, where the limits alone don't tell. */
  problem?: string
}

/** NaN for what the field doesn't take. */
export function typedWhole(typed: string, { least, most, empty = Number.NaN }: WholeLimits): number | null {
  const text = typed.trim()
  if (!text) return empty
  const value = isWhole(text, get().decimal) ? Number(digits(text)) : Number.NaN
  return value >= least && value <= most ? value : Number.NaN
}

export function wholeProblem(typed: string, limits: WholeLimits): string {
  if (!Number.isNaN(typedWhole(typed, limits))) return ''
  const { least, most, unit, problem } = limits
  return problem ?? `Enter a whole number ${unit ? `of ${unit} ` : ''}from ${least} to ${formatNumber(most, 0)}.`
}

/** In dollars, of one thing on a job, an estimate or a list. */
export const HIGHEST_PRICE = 100_000

/** What a field can't read mostly has more decimals than are stored. How many it reads, says typed-amount.ts beside this. */
const unread = (decimals: number) => (typed: unknown) =>
  Number.isNaN(typed) ? `Enter a number with at most ${decimals} decimals.` : ''
export const unreadAmount = unread(2)
export const unreadPercent = unread(3)

/** For cents as typed. Whether an amount may be left out is for its form to say. */
export const amountProblem = (cents: number | null) =>
  unreadAmount(cents) || (Number(cents) < 0 ? 'Enter an amount of $0 or more.' : '')

export const priceProblem = (cents: number | null) =>
  amountProblem(cents) || (Number(cents) > HIGHEST_PRICE * 100 ? 'Enter $100,000 or less.' : '')

/** For a share of something, in percent. */
export const shareProblem = (percent: number | null) =>
  unreadPercent(percent) || (Number(percent) < 0 || Number(percent) > 100 ? 'Enter a percentage from 0 to 100.' : '')
