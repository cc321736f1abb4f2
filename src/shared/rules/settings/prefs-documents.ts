/*
 * Reads stored settings field by field, so that one bad value leaves the others alone. A flag
 * compared with true stays off unless true itself is stored, and one compared with false stays on
 * unless false is stored; 1 or "false" as text changes neither.
 */
import { objectOf, oneOf, textOf } from '../values/stored.ts'

/** What new estimates, invoice PDFs and new customers start from. */

export const VALID_DAYS = [0, 7, 14, 30, 60, 90] as const

export function mergeProposal(stored?: unknown): { valid_days: number; comment: string } {
  const { valid_days, comment } = objectOf(stored)
  // Number would turn null into 0, which is a choice of its own, so it is set aside first and ends
  // as 14. A stored 0 stays 0, and "30" becomes 30.
  const given = valid_days === null || valid_days === '' ? undefined : Number(valid_days)
  return { valid_days: oneOf<number>(VALID_DAYS, given) ?? 14, comment: textOf(comment, 1000) }
}

export interface PdfPrefs {
  memo: string
  hide_business_address: boolean
  hide_customer_info: boolean
  hide_pricing: boolean
  hide_qty_unit: boolean
  require_signature: boolean
}

export function mergePdf(stored?: unknown): PdfPrefs {
  const from = objectOf(stored)
  return {
    memo: textOf(from.memo, 2000),
    hide_business_address: from.hide_business_address === true,
    hide_customer_info: from.hide_customer_info === true,
    hide_pricing: from.hide_pricing === true,
    hide_qty_unit: from.hide_qty_unit === true,
    require_signature: from.require_signature !== false,
  }
}

export function mergeCustomer(stored?: unknown): { default_reminders: boolean; default_offers: boolean } {
  const from = objectOf(stored)
  return { default_reminders: from.default_reminders !== false, default_offers: from.default_offers !== false }
}
