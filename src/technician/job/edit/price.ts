import { html, nothing } from 'lit-html'
import { changeJob } from '../../../shared/business/jobs.ts'
import type { JobRecord } from '../../../shared/business/records/job.ts'
import { toCents } from '../../../shared/rules/cents.ts'
import { moneyField, type Typed } from '../../../shared/ui/amount-fields.ts'
import * as TovrenaEditSheet from '../../../shared/ui/edit-sheet.ts'
import { row, rows } from '../../../shared/ui/row.ts'
import { formatCurrency } from '../../format.ts'
import { KNOWN_REASONS } from '../../legacy-catalog.ts'
import { logChanges } from './log.ts'

const OTHER = 'Other'

/** Sets the price of a job without lines; discounts still come off it. */
export function openPriceSheet(job: JobRecord): void {
  const stored = job.priceOverride?.reason
  const isKnown = stored === undefined || (KNOWN_REASONS as readonly string[]).includes(stored)
  let cents: Typed = toCents(job.total)
  let reason: string = isKnown ? (stored ?? KNOWN_REASONS[0]) : OTHER
  let other = isKnown ? '' : stored

  const sheet = TovrenaEditSheet.open({
    title: 'Edit Price',
    body: () => html`
      ${rows(row({ label: 'Current Price', title: formatCurrency(job.total) }))}
      ${moneyField({
        id: 'ep-price',
        label: 'Override Price',
        cents,
        onInput: (typed) => {
          cents = typed
        },
      })}
      ${TovrenaEditSheet.field({
        id: 'ep-reason',
        label: 'Reason',
        value: reason,
        options: [...KNOWN_REASONS, OTHER],
        onInput: (chosen) => {
          reason = chosen
          sheet.redraw()
        },
      })}
      ${
        reason === OTHER
          ? TovrenaEditSheet.field({
              id: 'ep-other',
              label: 'Please specify',
              value: other,
              attrs: { maxlength: 120, autocomplete: 'off' },
              onInput: (text) => {
                other = text
              },
            })
          : nothing
      }
    `,
    validate: () => ({ 'ep-price': Number(cents) > 0 ? '' : 'Please enter a valid override price.' }),
    onSave: async () => {
      const [before, price] = [job.total, Number(cents) / 100]
      const why = reason === OTHER ? other.trim() || OTHER : reason
      await changeJob(job, { price_override: price, price_override_reason: why })
      logChanges(job, [`Price: ${formatCurrency(before)} → ${formatCurrency(price)} (override: ${why})`])
    },
  })
}
