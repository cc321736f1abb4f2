/*
 * Builds the form for payments that somebody records by hand. Amount, method and reference live in
 * the dialog, while the date, the notes and the payment's id live in this closure for as long as
 * the form exists. Submitting gathers both into one payment, checks it, and then has it written.
 */
import { html } from 'lit-html'
import { checkBefore, type PanelForm } from '../../../shared/money/collecting.ts'
import { collectByHand } from '../../../shared/money/money-calls.ts'
import { moveMoney } from '../../../shared/money/write.ts'
import { PAYMENT_TYPES } from '../../../shared/rules/money/collect.ts'
import { HAND_METHODS } from '../../../shared/rules/money/payment-methods.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import { datePicker } from '../../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet.ts'
import type { CollectDialog } from './panels.ts'

/** Money that the person holds in their hand or sees on their account. */

export function byHand(collecting: CollectDialog): PanelForm {
  // The dialog makes one payment, however often it is tried.
  const id = newId()
  // Clearing the picker falls back to the current business day, so a payment isn't sent without a
  // date.
  let date = TovrenaTZ.businessDay()
  let notes = ''
  return {
    submitLabel: 'Record Payment',
    draw: () => html`
      <div class="es-grid2">
        ${labelled(
          { id: 'rp-date', label: 'Payment Date' },
          datePicker({
            id: 'rp-date',
            value: date,
            onPick: (day) => {
              date = day || TovrenaTZ.businessDay()
              collecting.redraw()
            },
          }),
        )}
        ${field({
          id: 'rp-reference',
          label: 'Reference #',
          optional: true,
          value: collecting.reference,
          attrs: { placeholder: 'Check # or Zelle confirmation', autocomplete: 'off', maxlength: 200 },
          onInput: (value) => {
            collecting.reference = value
          },
        })}
      </div>
      ${field({
        id: 'rp-notes',
        label: 'Notes',
        optional: true,
        value: notes,
        attrs: { placeholder: 'Add notes about this payment...', autocomplete: 'off', maxlength: 1000 },
        onInput: (value) => {
          notes = value
        },
      })}
    `,
    // The values are gathered before the first wait, so later typing can't alter this payment. The
    // dialog counts in cents and the payment in whole units: 12550 becomes 125.5. A method outside
    // `HAND_METHODS` is recorded as 'Other'. If `checkBefore` throws, nothing is written, and the
    // next try carries the same id.
    async submit() {
      const { jobId, cents, option, reference } = collecting
      const amount = Number(cents) / 100
      const method = HAND_METHODS.find((known) => known === collecting.method) ?? 'Other'
      const payment = { id, amount, method, type: PAYMENT_TYPES[option], date, reference, notes }
      await checkBefore(collecting)
      await moveMoney(jobId, () => collectByHand(jobId, payment), collecting.sheet)
      return `Payment of ${formatMoney(amount)} synced to database.`
    },
  }
}
