/*
 * Builds the form for payments that are recorded instead of charged: cash, Zelle, check and other.
 * The method picks the fields and the button's label; what is typed lives in this closure, except
 * the reference, which is kept on the collecting sheet. On submit the amount is worked out in
 * dollars and handed to the record callback, which takes care of showing and saving it.
 */
import { html, type TemplateResult } from 'lit-html'
import { type Collecting, checkCharges, type PanelForm } from '../../shared/money/collecting.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import type { HandMethod } from '../../shared/rules/money/payment-methods.ts'
import { num } from '../../shared/rules/values/cents.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { moneyField } from '../../shared/ui/fields/amount-fields.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { formatCurrency } from '../format.ts'

interface HandPayment {
  id: string
  amount: number
  method: HandMethod
  reference: string
  notes: string
}

const LABELS: Record<HandMethod, string> = {
  Cash: 'Record Cash Payment',
  Zelle: 'Mark as Received',
  Check: 'Mark as Received',
  Other: 'Record Payment',
}

/** Money that the customer hands over or sends in another way. It needs no signal. */
export function byHand(method: HandMethod, collecting: Collecting, record: (payment: HandPayment) => void): PanelForm {
  /** Null as long as the customer gives what is asked. */
  let received: number | null = null
  let notes = ''
  // The sheet outlives this form, so a reference typed for another method must not carry over.
  collecting.reference = ''

  const reference = (label: string) =>
    field({
      id: 'cp-reference',
      label,
      value: collecting.reference,
      attrs: { maxlength: 200, autocomplete: 'off' },
      onInput: (typed) => {
        collecting.reference = typed
      },
    })

  const forms: Record<HandMethod, () => TemplateResult> = {
    Cash: () => {
      // With 8000 cents asked and 10000 received, the change is 2000, shown as $20.00. It stays at
      // 0 when less is given.
      const change = Math.max(0, num(received ?? collecting.cents) - num(collecting.cents))
      return html`${moneyField({
        id: 'cp-received',
        label: 'Amount Received',
        cents: received ?? collecting.cents,
        onInput: (cents) => {
          received = cents ?? 0
          collecting.redraw()
        },
      })}
        <p class="sum-line cp-line" role="status"><span>Change Due</span><strong>${formatCurrency(change / 100)}</strong></p>`
    },
    Zelle: () => html`${zelleBox()} ${reference('Reference # (optional)')}`,
    Check: () => reference('Check #'),
    Other: () =>
      field({
        id: 'cp-notes',
        label: 'Description',
        value: notes,
        attrs: { maxlength: 1000, autocomplete: 'off' },
        onInput: (typed) => {
          notes = typed
        },
      }),
  }

  return {
    submitLabel: LABELS[method],
    draw: forms[method],
    // An untouched field is null and passes, as it does for the methods that don't draw it. A
    // cleared one was stored as 0 and is refused.
    validate: () => ({ 'cp-received': received === null || received > 0 ? '' : 'Please enter a valid amount.' }),
    async submit() {
      // Comes before anything is recorded: if it throws, no payment is made.
      checkCharges(collecting)
      // Whoever gives less still owes the rest; what is above goes back as change.
      const amount = Math.min(num(collecting.cents), num(received ?? collecting.cents)) / 100
      // Not awaited: the callback has no result to wait for, and the form is done as soon as it
      // returns.
      record({ id: newId(), amount, method, reference: collecting.reference, notes })
      return ''
    },
  }
}

function zelleBox(): TemplateResult {
  // Without an address in the settings there is nothing to send to, so the box asks for the
  // confirmation number instead.
  const email = APP_CONFIG.settings?.email
  return html`<p class="cp-zelle">
    <span class="fld-label">${email ? 'Send Zelle To' : 'Zelle'}</span>
    ${email ? html`<strong>${email}</strong>` : 'Ask the customer for the Zelle confirmation number.'}
  </p>`
}
