import { unreadPercent } from '../values/limits.ts'

const MOST = 99_999_999

/** Why a rate or a percent that was typed can't be stored; empty when it can. Null means "not set". */
export function payFault(kind: 'rate' | 'commission', value: number | null): string {
  if (value === null) return ''
  if (!(value >= 0)) return (kind === 'commission' && unreadPercent(value)) || 'Use a number of 0 or more.'
  if (kind === 'commission' && value > 100) return 'A percent goes from 0 to 100.'
  return value > MOST ? 'That number is too big.' : ''
}
