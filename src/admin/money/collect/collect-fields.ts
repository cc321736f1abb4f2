/*
 * Draws the two choices at the top of the payment dialog. Neither function keeps state: the dialog
 * passes in what is chosen, and picks and typing go back to it through the callbacks.
 */
import { html, type TemplateResult } from 'lit-html'
import type { AmountKey, AmountOption, ChosenAmount } from '../../../shared/rules/money/collect.ts'
import { formatMoney } from '../../../shared/rules/values/locale.ts'
import { moneyField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import type { PanelKey } from './dialog.ts'
import { PANELS } from './panels.ts'

/** The two choices of Collect Payment: how much, and how. */

interface AmountFieldsOptions {
  options: readonly AmountOption[]
  chosen: ChosenAmount
  onPick: (key: AmountKey) => void
  /**
   * Gets what is typed in the amount field, while `onPick` gets the key of a suggested amount.
   */
  onInput: (cents: Typed) => void
}

export function amountFields({ options, chosen, onPick, onInput }: AmountFieldsOptions): TemplateResult {
  // An option with a null amount has no fixed sum, so its segment shows the label alone.
  const segments = options.map(({ key, label, amount }) => ({
    value: key,
    label,
    sub: amount === null ? undefined : formatMoney(amount),
  }))
  return html`<div class="stack-3">
    ${segmented({ label: 'Payment Amount', className: 'rp-amounts', value: chosen.option, segments, onPick })}
    ${moneyField({ id: 'rp-amount', label: 'Amount', cents: chosen.cents, onInput })}
  </div>`
}

/**
 * The key serves as value and label alike, so the order of `keys` is the order on screen. A null
 * method leaves no segment chosen.
 */
export function methodButtons(
  keys: readonly PanelKey[],
  method: PanelKey | null,
  onPick: (key: PanelKey) => void,
): TemplateResult {
  const segments = keys.map((key) => ({ value: key, label: key, icon: PANELS[key].icon }))
  return html`<div class="stack-3">
    <h3 class="fld-label">Payment Method</h3>
    ${segmented({ label: 'Payment Method', className: 'rp-methods', value: method, segments, onPick })}
  </div>`
}
