/*
 * Takes prices along the whole chain: stored values are merged and made into a draft, which is
 * then checked or turned back into columns. The helper draft starts from the merge functions, so
 * fields not given have their merged defaults.
 */
import { expect, it } from 'vitest'
import { checkDraft, columnsOf, draftOf, mergeFee, mergeReferral, mergeTax, type PriceDraft } from './prefs-price.ts'

const draft = (tax?: unknown, saved?: unknown[], referral?: unknown): PriceDraft =>
  draftOf({ tax: mergeTax(tax), fee: mergeFee({ saved }), referral: mergeReferral(referral) })

/**
 * Correct fields are listed by checkDraft too, with an empty message, and are dropped here.
 */
const wrongFields = (form: PriceDraft) =>
  Object.entries(checkDraft(form)).flatMap(([field, problem]) => (problem ? field : []))

it('stores what nobody touched as it was', () => {
  const tax_prefs = { enabled: true, rate: 8.875, show_zero: false }
  const fee_prefs = { saved: [{ name: 'Card fee', mode: 'percent', value: 3 }] }
  const referral_prefs = {
    enabled: true,
    new_kind: 'percent',
    new_value: 10,
    referrer_kind: 'fixed',
    referrer_value: 25,
  }
  expect(columnsOf(draft(tax_prefs, fee_prefs.saved, referral_prefs))).toEqual({ tax_prefs, fee_prefs, referral_prefs })
})

it('refuses values out of range, and fees without a name', () => {
  const form = draft()
  form.tax.rate = 30.5
  form.fees = [
    { name: 'Card', kind: 'percent', value: 120 },
    { name: 'Travel', kind: 'fixed', value: 120 },
    { name: ' ', kind: 'fixed', value: 5 },
    { name: 'Typo', kind: 'fixed', value: Number.NaN },
  ]
  form.referral.newcomer = { kind: 'fixed', value: 100_000.01 }
  // The order is that of checkDraft. As a fixed amount 120 passes, as a percentage it does not.
  expect(wrongFields(form)).toEqual(['adj-rate', 'adj-fee-0', 'adj-fee-name-2', 'adj-fee-3', 'adj-new'])
})
