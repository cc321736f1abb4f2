/*
 * Checks which columns changedColumns picks for writing, with a small pane of one name, two merged
 * groups and a list of days. The pane reads through the merge functions of the settings rules, so
 * a draft can differ from its row without anybody having changed it.
 */
import { expect, it } from 'vitest'
import { offeredDays } from '../../shared/rules/settings/prefs-booking.ts'
import { mergeReferral, mergeTax } from '../../shared/rules/settings/prefs-price.ts'
import type { Pane, Settings } from '../core/slots/panes.ts'
import { changedColumns } from './changed-columns.ts'

interface Draft {
  name: string
  tax: ReturnType<typeof mergeTax>
  referral: ReturnType<typeof mergeReferral>
  days: string[]
}

const pane: Pane<Draft> = {
  saveLabel: 'Save',
  read: (row) => ({
    name: row.name,
    tax: mergeTax(row.tax_prefs),
    referral: mergeReferral(row.referral_prefs),
    days: offeredDays(row.available_days),
  }),
  // The confirmation is true whatever the draft holds, so saving alone changes a stored false.
  columns: ({ name, tax, referral, days }) => ({
    name: name.trim(),
    tax_prefs: tax,
    referral_prefs: referral,
    available_days: days,
    booking_settings_confirmed: true,
  }),
  // Makes a test fail should comparing columns ever draw the pane.
  draw: () => {
    throw new Error('nothing is drawn')
  },
}

it('writes what the person changed or confirmed, not what only reads differently', () => {
  const row = {
    name: 'Shine',
    tax_prefs: { show_zero: false, rate: 7, enabled: true },
    referral_prefs: null,
    available_days: ['Sun'],
    booking_settings_confirmed: false,
  } as Settings
  const draft = pane.read(row)
  // Nothing was edited, so the confirmation is all that is left to write.
  expect(changedColumns(pane, draft, row)).toEqual({ booking_settings_confirmed: true })
  // The rate goes from 7 to 8, and the whole tax group is written, not the rate alone.
  const tax = { ...draft.tax, rate: 8 }
  expect(changedColumns(pane, { ...draft, tax }, { ...row, booking_settings_confirmed: true })).toEqual({
    tax_prefs: tax,
  })
})

it('stores a list as it was shown where there was none', () => {
  const row = { name: 'Shine', booking_settings_confirmed: true, available_days: null } as Settings
  expect(changedColumns(pane, pane.read(row), row)).toMatchObject({ available_days: offeredDays(null) })
})
