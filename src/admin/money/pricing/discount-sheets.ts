/*
 * Opens the sheet for a discount on a single job by filling in `openNamedValue`. A usual reason
 * sets only the name and leaves the value to be typed. The input is judged by `validateRule`, and
 * what passes goes to `addDiscount`.
 */
import { addDiscount } from '../../../shared/money/price-calls.ts'
import { MANUAL_PICKS, validateRule } from '../../../shared/rules/money/discount.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { openNamedValue } from './named-value-sheet.ts'

/** A discount that somebody decides on for this job alone. */
export function openDiscount(jobId: string): void {
  // Percent is listed first among the kinds, so the sheet starts with it.
  openNamedValue({
    jobId,
    saveLabel: 'Apply',
    busyLabel: 'Applying…',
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
      // The id comes after the spread, so the sheet's id is the one sent.
      await addDiscount(jobId, { ...form, id })
      showToast('Discount applied', 'success')
    },
  })
}
