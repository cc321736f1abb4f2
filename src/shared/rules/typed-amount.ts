import { formatNumber, get } from './locale.ts'

/** Amounts as people type and paste them, read in the business's format. */

const UNREADABLE = Number.NaN

/**
 * Whole hundredths: cents of an amount, or hundredths of a percent. Null for an empty text, NaN for one that is no
 * amount, so that neither passes a comparison by accident.
 */
export function typedHundredths(text: string): number | null {
  const plain = text.replace(/[\s$%]/g, ' ').trim()
  if (!plain) return null
  // Many phones offer one decimal sign only, and not always the business's: before one or two last digits both count.
  const parts = /^([-−]?) *(\d[\d., ]*?|)(?:([.,])(\d{0,2}))?$/.exec(plain)
  if (!parts) return UNREADABLE
  const [, sign, whole = '', point, fraction = ''] = parts
  if (!(whole + fraction) || !isWhole(whole, point ?? get().decimal)) return UNREADABLE
  const hundredths = Number(whole.replace(/\D/g, '')) * 100 + Number(fraction.padEnd(2, '0'))
  if (!Number.isSafeInteger(hundredths)) return UNREADABLE
  return sign && hundredths ? -hundredths : hundredths
}

/** Plain digits, or groups of three. A decimal sign never groups: "1.234" may not turn into 1,234. */
function isWhole(text: string, decimal: string): boolean {
  if (/^\d*$/.test(text)) return true
  const grouped = /^\d{1,3}([., ])\d{3}(?:\1\d{3})*$/.exec(text)
  return grouped !== null && grouped[1] !== decimal
}

/** The text that a field shows for whole hundredths; percents drop their empty decimals. */
export function hundredthsText(hundredths: number | null | undefined, kind: 'money' | 'percent' = 'money'): string {
  if (hundredths === null || hundredths === undefined || Number.isNaN(hundredths)) return ''
  const decimals = kind === 'money' || hundredths % 10 ? 2 : hundredths % 100 ? 1 : 0
  return formatNumber(hundredths / 100, decimals)
}
