/*
 * Opens a money sheet with a single field, where a discount code is typed, checked and applied to
 * a job. The input handler keeps the text in a local variable, which validation and saving both
 * read.
 */
import { newId } from '../rules/values/new-id.ts'
import { showToast } from '../ui/layers/toast.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { checkCode } from './discount-form.ts'
import { openMoneySheet } from './money-sheet.ts'
import { applyCode } from './price-calls.ts'

/** A code that the customer brings. */
export function openCode(jobId: string): void {
  // Made once per opening, so that a save tried again after a failure sends the same id.
  const id = newId()
  let code = ''
  openMoneySheet(jobId, {
    saveLabel: 'Apply',
    busyLabel: 'Applying…',
    title: 'Apply code',
    initialFocus: '#jpr-code',
    isDirty: () => false,
    body: TovrenaEditSheet.field({
      id: 'jpr-code',
      label: 'Code',
      attrs: {
        maxlength: 20,
        placeholder: 'CODE',
        autocomplete: 'off',
        autocapitalize: 'characters',
        spellcheck: 'false',
      },
      onInput: (typed) => {
        code = typed
      },
    }),
    validate: () => ({ 'jpr-code': checkCode(code) ?? '' }),
    onSave: async () => {
      await applyCode(jobId, { id, code })
      showToast('Discount applied', 'success')
    },
  })
}
