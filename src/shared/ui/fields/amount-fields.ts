import './amount-fields.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import {
  anyCents,
  centsText,
  percentText,
  typedCents,
  typedPercent,
  typedRate,
} from '../../rules/values/typed-amount.ts'
import { type LabelOptions, labelled } from './labelled.ts'

/** Null while the field is empty, NaN while no amount can be read from it. */
export type Typed = number | null

interface AmountOptions extends LabelOptions {
  placeholder?: string
  invalid?: boolean
  disabled?: boolean
}

export interface MoneyFieldOptions extends AmountOptions {
  cents: Typed | undefined
  /** An amount may also be taken off. The number pads of many phones have no minus sign. */
  signed?: boolean
  onInput?: (cents: Typed) => void
}

/** An amount, typed in the business's format and handed on in whole cents. */
export function moneyField({ cents, ...options }: MoneyFieldOptions): TemplateResult {
  return amountField('money', { ...options, value: cents })
}

/** An amount of a form that says itself when one is too big. */
export function unlimitedMoneyField({ cents, ...options }: MoneyFieldOptions): TemplateResult {
  return amountField('price', { ...options, value: cents })
}

/** What an hour is paid with. */
export function rateField({ cents, ...options }: MoneyFieldOptions): TemplateResult {
  return amountField('rate', { ...options, value: cents })
}

export interface PercentFieldOptions extends AmountOptions {
  /** 8.25 for 8.25 %. */
  percent: Typed | undefined
  onInput?: (percent: Typed) => void
}

export function percentField({ percent, ...options }: PercentFieldOptions): TemplateResult {
  return amountField('percent', { ...options, value: percent })
}

const KINDS = {
  money: { sign: '$', read: typedCents, text: centsText },
  price: { sign: '$', read: anyCents, text: centsText },
  rate: { sign: '$', read: typedRate, text: centsText },
  percent: { sign: '%', read: typedPercent, text: percentText },
}

interface FieldOfKind extends AmountOptions {
  value: Typed | undefined
  signed?: boolean
  onInput?: (value: Typed) => void
}

function amountField(kind: keyof typeof KINDS, options: FieldOfKind): TemplateResult {
  const { id, value = null, onInput } = options
  const { sign, read, text } = KINDS[kind]
  const tidy = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    const typed = read(input.value)
    if (!Number.isNaN(typed)) input.value = text(typed)
  }
  /** A redraw must not rewrite "12." to "12.00" under the person's fingers: text that means the value stays. */
  const show = (input: HTMLInputElement) => {
    const typed = read(input.value)
    const isHalfTyped = Number.isNaN(typed) && !value && input === document.activeElement
    if (!Object.is(typed, value) && !isHalfTyped) input.value = text(value)
  }
  return labelled(
    options,
    html`<span class="amt amt-${kind === 'percent' ? kind : 'money'}">
      <span aria-hidden="true">${sign}</span>
      <input
        id=${id}
        inputmode=${options.signed ? 'text' : 'decimal'}
        autocomplete="off"
        maxlength="20"
        placeholder=${options.placeholder ?? text(0)}
        aria-describedby=${options.help ? `${id}-help` : nothing}
        aria-invalid=${options.invalid ? 'true' : nothing}
        ?disabled=${options.disabled}
        @input=${(event: Event) => onInput?.(read((event.currentTarget as HTMLInputElement).value))}
        @change=${tidy}
        ${ref((input) => input && show(input as HTMLInputElement))}
      />
    </span>`,
  )
}
