import { digits } from './text.ts'

/** What number fields take. A field's limits stand in one place, for its check, its message and what is stored: with its subject. */

export interface WholeLimits {
  least: number
  most: number
  /** What an empty field means; left out for one that has to be filled in. */
  empty?: number | null
  /** What to say of anything else. */
  problem?: string
}

/** NaN for what the field doesn't take. */
export function typedWhole(typed: string, { least, most, empty = Number.NaN }: WholeLimits): number | null {
  const text = typed.trim()
  if (!text) return empty
  const value = text === digits(text) ? Number(text) : Number.NaN
  return value >= least && value <= most ? value : Number.NaN
}

export function wholeProblem(typed: string, limits: WholeLimits): string {
  const { least, most, problem = `Enter a whole number from ${least} to ${most}.` } = limits
  return Number.isNaN(typedWhole(typed, limits)) ? problem : ''
}

/** In dollars, of one thing on a job, an estimate or a list. */
export const HIGHEST_PRICE = 100_000

/** For cents as typed. Whether an amount may be left out is for its form to say. */
export const amountProblem = (cents: number | null) =>
  cents === null || cents >= 0 ? '' : 'Enter an amount of $0 or more.'

export const priceProblem = (cents: number | null) =>
  amountProblem(cents) || (Number(cents) > HIGHEST_PRICE * 100 ? 'Enter $100,000 or less.' : '')

/** For a share of something, in percent. */
export const shareProblem = (percent: number | null) =>
  percent === null || (percent >= 0 && percent <= 100) ? '' : 'Enter a percentage from 0 to 100.'
