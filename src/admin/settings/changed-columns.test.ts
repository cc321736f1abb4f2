import { expect, it } from 'vitest'
import { mergeReferral, mergeTax } from '../../shared/rules/prefs-price.ts'
import type { Pane, Settings } from '../core/panes.ts'
import { changedColumns } from './changed-columns.ts'

const pane: Pane<{ name: string; tax: ReturnType<typeof mergeTax>; referral: ReturnType<typeof mergeReferral> }> = {
  saveLabel: 'Save',
  read: (row) => ({
    name: row.name,
    tax: mergeTax(row.tax_prefs),
    referral: mergeReferral(row.referral_prefs),
  }),
  columns: ({ name, tax, referral }) => ({
    name: name.trim(),
    tax_prefs: tax,
    referral_prefs: referral,
    booking_settings_confirmed: true,
  }),
  draw: () => {
    throw new Error('nothing is drawn')
  },
}

it('writes what the person changed or confirmed, not what only reads differently', () => {
  const row = {
    name: 'Shine',
    tax_prefs: { show_zero: false, rate: 7, enabled: true },
    referral_prefs: null,
    booking_settings_confirmed: false,
  } as Settings
  const draft = pane.read(row)
  expect(changedColumns(pane, draft, row)).toEqual({ booking_settings_confirmed: true })
  const tax = { ...draft.tax, rate: 8 }
  expect(changedColumns(pane, { ...draft, tax }, { ...row, booking_settings_confirmed: true })).toEqual({
    tax_prefs: tax,
  })
})
