/*
 * Checks how stored settings become choices and which columns an edit would write, without a page
 * or a server.
 */
import { expect, it } from 'vitest'
import { choicesOf, editChoices, type TextingChoices } from './texting-choices.ts'

it('automatic texts about money wait to be turned on, the others to be turned off', () => {
  // With nothing stored, each text falls back to its own default rather than to one shared value.
  const unset = { booking_confirmation: false, payment_receipt: false, reminder_24h: true, review_request: true }
  expect(choicesOf(null, null).toggles).toEqual(unset)
  // One default is flipped each way, so a stored false must count as much as a stored true.
  const flipped = { booking_confirmation: true, reminder_24h: false }
  expect(choicesOf(flipped, null).toggles).toEqual({ ...unset, ...flipped })
})

it('saving writes what was changed and nothing else', () => {
  const stored = choicesOf({ reminder_24h: false }, { terms_text: 'Ours' })
  // Each case edits a fresh copy, so one change cannot leak into the next.
  const changedColumns = (change: Partial<TextingChoices>) => {
    const edit = editChoices({ ...stored })
    Object.assign(edit.form, change)
    return edit.columns()
  }
  const toggles = { ...stored.toggles, payment_receipt: true }
  // An empty result is what lets saveChoices skip the write.
  expect(changedColumns({})).toEqual({})
  expect(changedColumns({ toggles })).toEqual({ sms_toggles: toggles })
  expect(changedColumns({ ownLegal: false })).toEqual({ legal_prefs: {} })
  // One space and 20,001 letters: trimming leaves 20,001 and cutting leaves 20,000. Cutting first
  // would have left 19,999. The untouched terms come along because the column is written whole.
  expect(changedColumns({ privacy: ` ${'x'.repeat(20_001)}` })).toEqual({
    legal_prefs: { terms_text: 'Ours', privacy_text: 'x'.repeat(20_000) },
  })
})
