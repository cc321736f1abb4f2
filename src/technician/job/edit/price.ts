/*
 * Puts an agreed price with its reason in place of the sum worked out for a job. `formOf` turns
 * the stored override into form fields and `columnsOf` turns them back, so the two must stay each
 * other's counterpart. The form counts in cents, the columns in whole currency units. Saving
 * compares with the stored job and writes price and reason together.
 */
import { html, nothing } from 'lit-html'
import { changeStoredJob, loadJob } from '../../../shared/business/jobs.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { findJob } from '../../../shared/business/store.ts'
import { toCents } from '../../../shared/rules/values/cents.ts'
import { moneyField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { row, rows } from '../../../shared/ui/lists/row.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../../format.ts'
import { KNOWN_REASONS } from '../../legacy-catalog.ts'
import { changeLines } from './lines.ts'

const OTHER = 'Other'

/** What an agreed price takes the place of; discounts, fees and taxes are worked out from it. */
function formOf({ priceOverride, subtotal, addonsTotal }: JobRecord) {
  // A job without an override starts with the first known reason.
  const reason = priceOverride?.reason ?? KNOWN_REASONS[0]
  const isKnown = (KNOWN_REASONS as readonly string[]).includes(reason)
  // Without an agreed price the field starts with the sum: a subtotal of 180 and addons of 50 give
  // 230.
  const cents = toCents(priceOverride?.overridePrice ?? subtotal + addonsTotal) as Typed
  // A stored reason that isn't in the list, say "Old friend", selects "Other" and goes into the
  // text field. "Other" itself leaves that field empty.
  return { cents, reason: isKnown ? reason : OTHER, other: isKnown || reason === OTHER ? '' : reason }
}

/**
 * 12550 cents become 125.5. An empty explanation is stored as "Other", which `formOf` reads back
 * as the same choice.
 */
const columnsOf = ({ cents, reason, other }: ReturnType<typeof formOf>) => ({
  price_override: Number(cents) / 100,
  price_override_reason: reason === OTHER ? other.trim() || OTHER : reason,
})

/** Sets the price of a job without lines; discounts still come off it. */
export function openPriceSheet(job: JobRecord): void {
  const edit = new RecordForm({
    find: () => findJob(job.id),
    form: (stored = job) => formOf(stored),
    columns: columnsOf,
    read: () => loadJob(job.id),
    // `sheet` is declared below, so it is only looked up when a redraw is due.
    redraw: () => sheet.redraw(),
  })
  const { form } = edit

  const sheet = TovrenaEditSheet.open({
    title: 'Edit Price',
    body: () => html`
      ${rows(row({ label: 'Current Price', title: formatCurrency(job.total) }))}
      ${moneyField({
        id: 'ep-price',
        label: 'Override Price',
        cents: form.cents,
        onInput: (typed) => {
          form.cents = typed
        },
      })}
      ${TovrenaEditSheet.field({
        id: 'ep-reason',
        label: 'Reason',
        value: form.reason,
        options: [...KNOWN_REASONS, OTHER],
        onInput: (chosen) => {
          form.reason = chosen
          sheet.redraw()
        },
      })}
      ${
        form.reason === OTHER
          ? TovrenaEditSheet.field({
              id: 'ep-other',
              label: 'Please specify',
              value: form.other,
              attrs: { maxlength: 120, autocomplete: 'off' },
              onInput: (text) => {
                form.other = text
              },
            })
          : nothing
      }
    `,
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    // An empty field counts as 0 and a text that is no number as NaN; neither is above 0, so both
    // get the message.
    validate: () => ({ 'ep-price': Number(form.cents) > 0 ? '' : 'Please enter a valid override price.' }),
    onSave: async () => {
      // A reason means nothing without its price, which somebody may have changed meanwhile.
      await changeStoredJob(job.id, (stored) => {
        // With no difference from the stored job there is nothing to write or to log.
        if (!Object.keys(edit.columnsOver(stored)).length) return null
        // Taken from the whole form, because `columnsOver` may have only one of the two columns.
        const columns = columnsOf(form)
        const { price_override: price, price_override_reason: why } = columns
        // The old price is the total of the job as stored now, not the one on display since
        // opening.
        const change = `Price: ${formatCurrency(stored.total)} → ${formatCurrency(price)} (override: ${why})`
        return { columns, lines: changeLines(stored, [change]) }
      })
    },
  })
}
