/*
 * Opens the two sheets that put a discount on a job: one with a freely named value, one with a
 * customer's code. Each checks the input, waits for the server call and then shows a toast, so a
 * failed call shows no success.
 */
import { checkCode } from '../../shared/money/discount-form.ts'
import { addDiscount, applyCode } from '../../shared/money/price-calls.ts'
import { rowIds } from '../../shared/money/write.ts'
import { MANUAL_PICKS, validateRule } from '../../shared/rules/discount.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { showToast } from '../../shared/ui/toast.ts'
import { openNamedValue } from './named-value-sheet.ts'

const APPLY = { saveLabel: 'Apply', busyLabel: 'Applying…' }

/** A discount that somebody decides on for this job alone. */
export function openDiscount(jobId: string): void {
  // The usual reasons fill in just the name, so the value still has to be entered.
  openNamedValue({
    ...APPLY,
    title: 'Add discount',
    picks: { title: 'Usual reasons', choices: MANUAL_PICKS.map((name) => ({ label: name, given: { name } })) },
    name: { label: 'Name or reason', placeholder: 'e.g. Loyalty' },
    value: {
      label: 'Value',
      kinds: [
        { value: 'percent', label: 'Percent off' },
        { value: 'fixed', label: 'Amount off ($)' },
      ],
    },
    check: (form) => validateRule(form).errors,
    save: async (form, id) => {
      await addDiscount(jobId, { ...form, id })
      showToast('Discount applied', 'success')
    },
  })
}

/** A code that the customer brings. */
export function openCode(jobId: string): void {
  // Made once for each opening, so a second try asks the same source for the code's id.
  const ids = rowIds()
  let code = ''
  TovrenaEditSheet.open({
    ...APPLY,
    title: 'Apply code',
    initialFocus: '#jpr-code',
    // A half-typed code is not treated as a change worth keeping.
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
    // An empty text stands for no error, which is what a passed check turns into.
    validate: () => ({ 'jpr-code': checkCode(code) ?? '' }),
    onSave: async () => {
      await applyCode(jobId, { id: ids(code), code })
      showToast('Discount applied', 'success')
    },
  })
}
