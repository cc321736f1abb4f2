import { html } from 'lit-html'
import { checkBefore, type PanelForm } from '../../../shared/money/collecting.ts'
import { collectByHand, HAND_METHODS } from '../../../shared/money/money-calls.ts'
import { rowIds } from '../../../shared/money/write.ts'
import { PAYMENT_TYPES } from '../../../shared/rules/money/collect.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { datePicker } from '../../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import type { IconName } from '../../../shared/ui/page/icons.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet.ts'
import { type CollectDialog, providePanel } from './panels.ts'

/** Money that the person holds in their hand or sees on their account. */

const LOOK: Record<(typeof HAND_METHODS)[number], { icon: IconName; order: number }> = {
  Cash: { icon: 'cash', order: 20 },
  Zelle: { icon: 'phone', order: 30 },
  Check: { icon: 'edit', order: 40 },
  Other: { icon: 'more', order: 60 },
}

for (const method of HAND_METHODS) providePanel({ key: method, label: method, ...LOOK[method], open: byHand })

function byHand(collecting: CollectDialog): PanelForm {
  const ids = rowIds()
  let date = TovrenaTZ.today()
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
              date = day || TovrenaTZ.today()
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
    async submit() {
      const { jobId, cents, option, reference } = collecting
      const amount = Number(cents) / 100
      const method = HAND_METHODS.find((known) => known === collecting.method) ?? 'Other'
      const id = ids({ amount, by: method })
      await checkBefore(collecting, id)
      await collectByHand(jobId, { id, amount, method, type: PAYMENT_TYPES[option], date, reference, notes })
      return `Payment of ${formatMoney(amount)} synced to database.`
    },
  }
}
