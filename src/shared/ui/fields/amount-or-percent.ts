import { html, type TemplateResult } from 'lit-html'
import { round2 } from '../../rules/values/cents.ts'
import { moneyField, percentField, type Typed } from './amount-fields.ts'
import { segmented } from './segmented.ts'

/** What a fee or a discount comes to: dollars, or a percentage of a price. */
export interface AmountOrPercent {
  kind: 'fixed' | 'percent'
  value: Typed
}

export interface AmountOrPercentOptions {
  /** The id of the value's field. */
  id: string
  label: string
  kinds: readonly { value: AmountOrPercent['kind']; label: string }[]
  given: AmountOrPercent
  placeholder?: string
  /** Draws the form anew when the kind is another one. */
  onChange: (change: Partial<AmountOrPercent>) => void
}

export function amountOrPercent(options: AmountOrPercentOptions): TemplateResult {
  const { id, label, kinds, given, placeholder, onChange } = options
  const { kind, value } = given
  const type = (value: Typed) => onChange({ value })
  // Dollars have fewer decimals than percents.
  const pick = (kind: AmountOrPercent['kind']) =>
    onChange({ kind, value: kind === 'fixed' && value !== null ? round2(value) : value })
  const field = { id, label, placeholder, hiddenLabel: true }
  return html`<div class="amt-or">
    <span class="fld-label" aria-hidden="true">${label}</span>
    ${segmented({ label: `${label}: type`, value: kind, segments: kinds, onPick: pick })}
    ${
      kind === 'percent'
        ? percentField({ ...field, percent: value, onInput: type })
        : moneyField({
            ...field,
            cents: value === null ? null : Math.round(value * 100),
            onInput: (cents) => type(cents === null ? null : cents / 100),
          })
    }
  </div>`
}
