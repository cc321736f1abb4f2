import { roundDecimal } from './cents.ts'
import { formatNumber, get } from './locale.ts'
import { digits } from './text.ts'

/** Amounts as people type and paste them, read in the business's format. */

const UNREADABLE = Number.NaN
/** The database has ten digits for dollars. What is longer is a phone's or a card's number. */
const TOO_MANY_CENTS = 1e12

/** Many phones offer one decimal sign only, and not always the business's: before the last few digits both count. */
const UPTO_2_DECIMALS = /^([-−]?) *(\d[\d., ]*?|)(?:([.,])(\d{0,2}))?$/
const UPTO_3_DECIMALS = /^([-−]?) *(\d[\d., ]*?|)(?:([.,])(\d{0,3}))?$/

/** An amount in cents. Null for an empty text, NaN for one that is no amount, so that neither passes a comparison by accident. */
export const typedCents = (text: string) => readable(anyCents(text))

/** The same for forms that say themselves when an amount is too big. */
export const anyCents = (text: string) => typedUnits(text.replace('$', ' '), UPTO_2_DECIMALS, 2)

/**
 * Rates are often worked out elsewhere: "12.345" is rounded to cents. Nobody earns twelve thousand an hour. Their forms say
 * when one is too big.
 */
export function typedRate(text: string): number | null {
  const [, whole = '', point = '', fraction] = /^\$? *(\d[\d., ]*)([.,])(\d{3,})$/.exec(text.trim()) ?? []
  if (point !== get().decimal || !isWhole(whole, point)) return anyCents(text)
  return Math.round(roundDecimal(Number(`${digits(whole)}.${fraction}`)) * 100)
}

/** 8.25 for "8.25 %", with null and NaN as for amounts. Taxes have rates like 8.875 %. */
export function typedPercent(text: string): number | null {
  const thousandths = readable(typedUnits(text.replace('%', ' '), UPTO_3_DECIMALS, 3))
  return thousandths === null ? null : thousandths / 1000
}

function typedUnits(text: string, form: RegExp, decimals: number): number | null {
  const plain = text.replace(/\s/g, ' ').trim()
  if (!plain) return null
  const parts = form.exec(plain)
  if (!parts) return UNREADABLE
  const [, sign, whole = '', point, fraction = ''] = parts
  if (!(whole + fraction) || !isWhole(whole, point ?? get().decimal)) return UNREADABLE
  const units = Number(digits(whole)) * 10 ** decimals + Number(fraction.padEnd(decimals, '0'))
  return sign && units ? -units : units
}

const readable = (units: number | null) => (Math.abs(units ?? 0) >= TOO_MANY_CENTS ? UNREADABLE : units)

/** Plain digits, or groups of three. A decimal sign never groups: "1.234" may not turn into 1,234. */
export function isWhole(text: string, decimal: string): boolean {
  if (/^\d*$/.test(text)) return true
  const grouped = /^\d{1,3}([., ])\d{3}(?:\1\d{3})*$/.exec(text)
  return grouped !== null && grouped[1] !== decimal
}

/** The text that a field shows for an amount in cents. */
export const centsText = (cents: number | null) => (isNumber(cents) ? formatNumber(cents / 100) : '')

/** Percents have no more decimals than they need. */
export function percentText(percent: number | null): string {
  if (!isNumber(percent)) return ''
  const [, decimals = ''] = String(Math.round(percent * 1000) / 1000).split('.')
  return formatNumber(percent, decimals.length)
}

const isNumber = (typed: number | null): typed is number => typed !== null && !Number.isNaN(typed)
