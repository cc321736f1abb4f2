import { html } from 'lit-html'
import { checkCode } from '../../shared/money/discount-form.ts'
import { addDiscount, applyCode } from '../../shared/money/price-calls.ts'
import { rowIds } from '../../shared/money/write.ts'
import { MANUAL_PICKS, validateRule } from '../../shared/rules/discount.ts'
import { type AmountOrPercent, amountOrPercent } from '../../shared/ui/amount-or-percent.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { filters } from '../../shared/ui/filters.ts'
import { showToast } from '../../shared/ui/toast.ts'

const APPLY = { saveLabel: 'Apply', busyLabel: 'Applying…' }

const KINDS = [
  { value: 'percent', label: 'Percent off' },
  { value: 'fixed', label: 'Amount off ($)' },
] as const

/** A discount that somebody decides on for this job alone. */
export function openDiscount(jobId: string): void {
  const ids = rowIds()
  const form: AmountOrPercent & { name: string } = { name: '', kind: 'percent', value: null }
  const change = (to: Partial<typeof form>) => {
    Object.assign(form, to)
    sheet.redraw()
  }
  const sheet = TovrenaEditSheet.open({
    ...APPLY,
    title: 'Add discount',
    body: () => html`
      <div class="jpr-picks">
        ${filters({
          label: 'Usual reasons',
          filters: MANUAL_PICKS.map((name) => ({ value: name, label: name })),
          value: form.name,
          onPick: (name) => change({ name }),
        })}
      </div>
      ${TovrenaEditSheet.field({
        id: 'jpr-name',
        label: 'Name or reason',
        value: form.name,
        attrs: { maxlength: 60, placeholder: 'e.g. Loyalty', autocomplete: 'off' },
        onInput: (name) => change({ name }),
      })}
      ${amountOrPercent({ id: 'jpr-value', label: 'Value', kinds: KINDS, given: form, onChange: change })}
    `,
    validate: () => {
      const { name, value } = validateRule(form).errors
      return { 'jpr-name': name ?? '', 'jpr-value': value ?? '' }
    },
    onSave: async () => {
      await addDiscount(jobId, { ...form, id: ids(form) })
      showToast('Discount applied', 'success')
    },
  })
}

/** A code that the customer brings. */
export function openCode(jobId: string): void {
  const ids = rowIds()
  let code = ''
  TovrenaEditSheet.open({
    ...APPLY,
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
      await applyCode(jobId, { id: ids(code), code })
      showToast('Discount applied', 'success')
    },
  })
}
