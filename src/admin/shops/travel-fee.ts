import { html, type TemplateResult } from 'lit-html'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { changed, SHOP_PREFS } from '../../shared/business/store.ts'
import { changedRows, messageOf } from '../../shared/platform/rows.ts'
import { round2 } from '../../shared/rules/cents.ts'
import { whileBusy } from '../../shared/ui/busy.ts'
import { card } from '../../shared/ui/card.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { showToast } from '../../shared/ui/toast.ts'

/** What a travel fee starts from when staff add one to a job. */
export function travelFee(): TemplateResult {
  const press = (event: Event) =>
    whileBusy(event.currentTarget as HTMLElement, () => save(document.querySelector<HTMLInputElement>('#sh-fee')!))
  return card(
    { title: 'Travel fee' },
    html`<div class="sh-fee">
    ${TovrenaEditSheet.field({
      id: 'sh-fee',
      label: 'Default travel fee ($)',
      type: 'number',
      value: SHOP_PREFS.travel_fee_default,
      help: "Only for jobs at the customer's location, when you add it to a job. Empty = none.",
      attrs: { min: 0, step: 0.01, inputmode: 'decimal' },
    })}
    <button type="button" class="btn" @click=${press}>Save travel fee</button>
  </div>`,
  )
}

async function save(input: HTMLInputElement): Promise<void> {
  const typed = input.value.trim()
  const fee = typed ? round2(Number(typed)) : null
  // A number field gives an empty text for what it cannot read, which must not count as "none".
  if (input.validity.badInput || (fee !== null && !(fee >= 0)))
    return showToast('Enter an amount of $0 or more.', 'error')
  try {
    const write = db.from('business_settings').update({ travel_fee_default: fee }).eq('business_id', BUSINESS_ID)
    await changedRows(write.select('business_id'))
  } catch (error) {
    return showToast(`Couldn't save the travel fee: ${messageOf(error)}`, 'error')
  }
  SHOP_PREFS.travel_fee_default = fee
  changed()
  showToast('Travel fee saved', 'success')
}
