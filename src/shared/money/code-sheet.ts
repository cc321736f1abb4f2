import { normalizeCode } from '../rules/money/discount.ts'
import { showToast } from '../ui/layers/toast.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { checkCode } from './discount-form.ts'
import { applyCode } from './price-calls.ts'
import { rowIds } from './write.ts'

/** A code that the customer brings. */
export function openCode(jobId: string): void {
  const ids = rowIds()
  let code = ''
  TovrenaEditSheet.open({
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
      await applyCode(jobId, { id: ids({ by: normalizeCode(code) }), code })
      showToast('Discount applied', 'success')
    },
  })
}
