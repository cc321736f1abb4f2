/*
 * Draws money and percent inputs over one shared field that counts in hundredths: cents for money,
 * hundredths of a percent for the other. Typing reports the parsed value to the caller, whose next
 * draw hands it back, and the text is replaced only if it means something else. Leaving a changed
 * field tidies its text.
 */
import './amount-fields.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { toCents } from '../rules/cents.ts'
import { hundredthsText, typedHundredths } from '../rules/typed-amount.ts'
import { type LabelOptions, labelled } from './labelled.ts'

/** Null while the field is empty, NaN while no amount can be read from it. */
export type Typed = number | null

interface AmountOptions extends LabelOptions {
  placeholder?: string
  disabled?: boolean
}

export interface MoneyFieldOptions extends AmountOptions {
  cents: Typed | undefined
  onInput?: (cents: Typed) => void
}

/** An amount, typed in the business's format and handed on in whole cents. */
export function moneyField({ cents, onInput, ...options }: MoneyFieldOptions): TemplateResult {
  return amountField('money', options, cents ?? null, onInput)
}

export interface PercentFieldOptions extends AmountOptions {
  /** 8.25 for 8.25 %. */
  percent: Typed | undefined
  onInput?: (percent: Typed) => void
}

export function percentField({ percent, onInput, ...options }: PercentFieldOptions): TemplateResult {
  // 8.25 becomes 825. Null, undefined and NaN go around the conversion, so that empty and
  // unreadable stay distinct.
  const hundredths = percent === null || percent === undefined || Number.isNaN(percent) ? percent : toCents(percent)
  // Null needs its own case because null / 100 is 0, which would turn an emptied field into zero
  // percent; NaN stays NaN through the division.
  return amountField('percent', options, hundredths ?? null, (typed) => onInput?.(typed === null ? null : typed / 100))
}

type Kind = 'money' | 'percent'

function amountField(
  kind: Kind,
  options: AmountOptions,
  hundredths: Typed,
  onInput: ((hundredths: Typed) => void) | undefined,
): TemplateResult {
  const { id } = options
  const tidy = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    const typed = typedHundredths(input.value)
    // Text that cannot be read is left for the person to correct.
    if (!Number.isNaN(typed)) input.value = hundredthsText(typed, kind)
  }
  return labelled(
    options,
    html`<span class="amt amt-${kind}">
      <span aria-hidden="true">${kind === 'money' ? '$' : '%'}</span>
      <input
        id=${id}
        inputmode="decimal"
        autocomplete="off"
        maxlength="20"
        placeholder=${options.placeholder ?? hundredthsText(0, kind)}
        aria-describedby=${options.help ? `${id}-help` : nothing}
        ?disabled=${options.disabled}
        @input=${(event: Event) => onInput?.(typedHundredths((event.currentTarget as HTMLInputElement).value))}
        @change=${tidy}
        ${ref((input) => input && show(input as HTMLInputElement, hundredths, kind))}
      />
    </span>`,
  )
}

/** A redraw must not rewrite "12." to "12.00" under the person's fingers: text that means the value stays. */
function show(input: HTMLInputElement, hundredths: Typed, kind: Kind): void {
  // Runs on each draw, as the ref callback is a new function every time.
  const typed = typedHundredths(input.value)
  // Covers a caller that keeps null or 0 for unreadable text: the entry stays while the field has
  // the focus.
  const isHalfTyped = Number.isNaN(typed) && !hundredths && input === document.activeElement
  // Object.is, because NaN === NaN is false and would have unreadable text overwritten even when
  // the caller holds NaN too.
  if (!Object.is(typed, hundredths) && !isHalfTyped) input.value = hundredthsText(hundredths, kind)
}
