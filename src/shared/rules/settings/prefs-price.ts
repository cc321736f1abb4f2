/*
 * Moves prices between stored columns, merged preferences and a draft that can be edited. The
 * merge functions read what is stored, draftOf makes the draft, checkDraft returns messages for it
 * and columnsOf turns it back into columns. columnsOf does no checking, so a draft should have
 * passed checkDraft before. The mode of a stored fee is the kind in a draft, so draftOf and
 * columnsOf have to change together.
 */
import { type Fee, isValue, type ValueKind } from '../money/fees.ts'
import { rateProblem } from '../money/tax.ts'
import { num } from '../values/cents.ts'
import { HIGHEST_PRICE, unreadAmount, unreadPercent } from '../values/limits.ts'
import { listOf, objectOf, textOf } from '../values/stored.ts'

/** The business's tax, its fees to choose from and its referral program: as stored, and as the Owner edits them. */

const kindOf = (stored: unknown): ValueKind => (stored === 'percent' ? 'percent' : 'fixed')

export function mergeTax(stored?: unknown) {
  const { enabled, rate, show_zero } = objectOf(stored)
  return { enabled: enabled === true, rate: num(rate), show_zero: show_zero === true }
}

/**
 * A fee whose name reads as empty is dropped, and a mode other than "percent" counts as fixed.
 */
export function mergeFee(stored?: unknown) {
  const saved = listOf(objectOf(stored).saved).map(objectOf)
  return {
    saved: saved
      .map(({ name, mode, value }): Fee => ({ name: textOf(name), mode: kindOf(mode), value: num(value) }))
      .filter(({ name }) => name),
  }
}

export function mergeReferral(stored?: unknown) {
  const prefs = objectOf(stored)
  return {
    enabled: prefs.enabled === true,
    new_kind: kindOf(prefs.new_kind),
    new_value: num(prefs.new_value),
    referrer_kind: kindOf(prefs.referrer_kind),
    referrer_value: num(prefs.referrer_value),
  }
}

export interface PricePrefs {
  tax: ReturnType<typeof mergeTax>
  fee: ReturnType<typeof mergeFee>
  referral: ReturnType<typeof mergeReferral>
}

/** Null for an empty field, NaN for what is no number. */
interface TypedValue {
  kind: ValueKind
  value: number | null
}

export interface PriceDraft {
  tax: { enabled: boolean; rate: number | null; show_zero: boolean }
  fees: (TypedValue & { name: string })[]
  referral: { enabled: boolean; newcomer: TypedValue; referrer: TypedValue }
}

/**
 * A rate of 0 becomes null, an empty field, and columnsOf writes null back as 0, so an untouched
 * draft stores the same rate. Fees and referral values of 0 stay 0 in the draft.
 */
export function draftOf({ tax, fee, referral }: PricePrefs): PriceDraft {
  return {
    tax: { ...tax, rate: tax.rate || null },
    fees: fee.saved.map(({ name, mode, value }) => ({ name, kind: mode, value })),
    referral: {
      enabled: referral.enabled,
      newcomer: { kind: referral.new_kind, value: referral.new_value },
      referrer: { kind: referral.referrer_kind, value: referral.referrer_value },
    },
  }
}

/**
 * isValue decides; the other two are asked only about a value that failed, and the range is named
 * when they return nothing. A percentage of 120 ends here with a message, a fixed 120 does not.
 */
function valueProblem({ kind, value }: TypedValue): string {
  if (isValue(kind, value, HIGHEST_PRICE)) return ''
  return kind === 'percent'
    ? unreadPercent(value) || 'Enter 0 to 100%.'
    : unreadAmount(value) || 'Enter $0 to $100,000.'
}

/** The messages for the fields that are wrong, by the fields' ids. */
export function checkDraft({ tax, fees, referral }: PriceDraft): Record<string, string> {
  // Correct fields have an entry as well, with an empty message, so look at the messages and not
  // at the number of keys. Fee ids follow the place in the list and shift when an earlier fee is
  // removed.
  return {
    'adj-rate': rateProblem(tax.rate),
    ...Object.fromEntries(
      fees.flatMap((fee, at) => [
        [`adj-fee-name-${at}`, fee.name.trim() ? '' : 'Name the fee.'],
        [`adj-fee-${at}`, valueProblem(fee)],
      ]),
    ),
    'adj-new': valueProblem(referral.newcomer),
    'adj-referrer': valueProblem(referral.referrer),
  }
}

/** The columns of the business's settings. */
export function columnsOf({ tax, fees, referral }: PriceDraft) {
  const { newcomer, referrer } = referral
  // Only null, the empty field, is replaced by 0; NaN would go through as it is.
  return {
    tax_prefs: { ...tax, rate: tax.rate ?? 0 },
    fee_prefs: {
      saved: fees.map(({ name, kind, value }): Fee => ({ name: name.trim(), mode: kind, value: value ?? 0 })),
    },
    referral_prefs: {
      enabled: referral.enabled,
      new_kind: newcomer.kind,
      new_value: newcomer.value ?? 0,
      referrer_kind: referrer.kind,
      referrer_value: referrer.value ?? 0,
    },
  }
}
