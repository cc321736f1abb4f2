import { formatListDate } from '../business/formats.ts'
import { type DiscountValue, isValidCode } from '../rules/money/discount.ts'
import { dateOfDay } from '../rules/time/days.ts'

/** What is typed to give a discount on a job, and what is said when it can't be given. */

const INVALID = "This code isn't valid"

export const CODE_ERRORS = {
  invalid: INVALID,
  expired: 'This code has expired',
  used: 'This code was already used',
  not_applicable: "This code doesn't apply to this service",
}

/** Of a code that doesn't hold yet, the database tells the first day: "from 2026-05-01". */
export function codeError(key: unknown): string {
  const begin = dateOfDay(/^from (.+)/.exec(String(key))?.[1])
  if (begin) return `This code begins on ${formatListDate(begin)}`
  return Object.hasOwn(CODE_ERRORS, String(key)) ? CODE_ERRORS[key as keyof typeof CODE_ERRORS] : INVALID
}

/** Why this can't be a code, or null. */
export const checkCode = (typed: string) => (isValidCode(typed) ? null : INVALID)

export interface ManualDiscount extends DiscountValue {
  name: string
}
