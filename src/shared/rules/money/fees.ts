import { formatMoney } from '../values/locale.ts'
import { percentText } from '../values/typed-amount.ts'

/**
 * Fees and other values that are either dollars or a percentage.
 * Decided in the database, too: `job_charge_add` in backend/schema/procedures/job-charges.sql.
 */

export type ValueKind = 'fixed' | 'percent'

export interface Fee {
  name: string
  mode: ValueKind
  value: number
}

/** For a value as typed: nothing counts as 0, and what is no number never passes. */
export function isValue(kind: ValueKind, value: number | null, most = Number.POSITIVE_INFINITY): boolean {
  return value === null || (value >= 0 && value <= (kind === 'percent' ? 100 : most))
}

/** "3%" or "$25.00" */
export const valueText = (kind: string, value: number) =>
  kind === 'percent' ? `${percentText(value)}%` : formatMoney(value)
