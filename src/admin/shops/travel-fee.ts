import { html, type TemplateResult } from 'lit-html'
import { SHOP_PREFS } from '../../shared/business/store.ts'
import { failureText } from '../../shared/platform/rows.ts'
import { priceProblem } from '../../shared/rules/values/limits.ts'
import { moneyField, type Typed } from '../../shared/ui/fields/amount-fields.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { busyClick } from '../../shared/ui/page/busy.ts'
import { setFieldError } from '../../shared/ui/sheet/edit-sheet.ts'
import { writeSettings } from '../core/settings-row.ts'

const FEE = 'sh-fee'

/** What the person typed and did not save. The stored fee may arrive later and must not take its place. */
let typed: Typed | undefined

const storedFee = () => {
  const { travel_fee_default: stored } = SHOP_PREFS
  return stored && Math.round(stored * 100)
}

export const isFeeUnsaved = () => typed !== undefined && typed !== storedFee()

/** What a travel fee starts from when staff add one to a job. */
export function travelFee(): TemplateResult {
  const cents = typed === undefined ? storedFee() : typed
  return card(
    { title: 'Travel fee' },
    html`<div class="stack-3 sh-fee">
      ${moneyField({
        id: FEE,
        label: 'Default travel fee ($)',
        cents,
        help: "Only for jobs at the customer's location, when you add it to a job. Empty = none.",
        onInput: (cents) => {
          typed = cents
          setFieldError(document.getElementById(FEE), '')
        },
      })}
      <button
        type="button"
        class="btn"
        @click=${busyClick(save)}
      >
        Save travel fee
      </button>
    </div>`,
  )
}

async function save(): Promise<void> {
  const cents = typed
  // Nothing to store, and the fee on the screen may still be on its way.
  if (cents === undefined) return showToast('The travel fee is unchanged')
  // What cannot be read must not count as "none".
  const problem = priceProblem(cents)
  setFieldError(document.getElementById(FEE), problem)
  if (problem) return
  try {
    await writeSettings({ travel_fee_default: cents === null ? null : cents / 100 })
  } catch (error) {
    return showToast(failureText("Couldn't save the travel fee:", error), 'error')
  }
  typed = undefined
  showToast('Travel fee saved', 'success')
}
