/*
 * Draws the hourly rate and commission inputs in two ways: as a bare pair whose values the caller
 * holds, and as a block that stores a field as soon as it changes. In the block, what was typed is
 * laid over the stored pay at each draw. A save turns one field into its column, checks it, writes
 * that column alone and then drops the typed value, so that the next draw shows the stored pay
 * again.
 */
import { html, type TemplateResult } from 'lit-html'
import { failureText, isUnanswered } from '../../../shared/platform/rows.ts'
import { payFault } from '../../../shared/rules/pay/pay-field.ts'
import { percentField, rateField, type Typed } from '../../../shared/ui/fields/amount-fields.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { ifRefused, setFieldError } from '../../../shared/ui/sheet/edit-sheet.ts'
import { payColumnsOf, payFormOf } from './form.ts'
import { payOf } from './reads.ts'
import { savePay } from './writes.ts'

interface PayInputs {
  id: string
  rate: Typed
  commission: Typed
  /** Pay that nobody could read must not be overwritten. */
  disabled: boolean
  onRate: (cents: Typed) => void
  onCommission: (percent: Typed) => void
}

/** The two fields of somebody's usual pay. Their ids are `<id>-rate` and `<id>-commission`. */
export function payInputs({ id, rate, commission, disabled, onRate, onCommission }: PayInputs): TemplateResult {
  const shared = { optional: true, placeholder: 'Not set', disabled }
  return html`<div class="es-grid2">
      ${rateField({ ...shared, id: `${id}-rate`, label: 'Hourly rate', cents: rate, onInput: onRate })}
      ${percentField({ ...shared, id: `${id}-commission`, label: 'Commission %', percent: commission, onInput: onCommission })}
    </div>
    <p class="fld-help">
      ${disabled ? 'The pay could not be loaded, so it can’t be changed now. ' : ''}Commission % is used on jobs they do
      alone. Jobs with 2 or more people are set on each job.
    </p>`
}

/** The same fields where each change is stored at once. */
export class PayFields {
  /**
   * Holds only input that is not stored yet. A key that is absent lets the stored value show
   * through in draw().
   */
  private typed: { rate?: Typed; commission?: Typed } = {}

  constructor(private readonly id: string) {}

  draw(): TemplateResult {
    const stored = payOf(this.id)
    const save = ({ target }: Event) => this.save(target as HTMLInputElement)
    return html`<div class="es-part" @change=${save} @focusout=${ifRefused(save)}>
      ${payInputs({
        id: 'pp',
        ...payFormOf(stored),
        ...this.typed,
        disabled: !stored,
        onRate: (cents) => {
          this.typed.rate = cents
        },
        onCommission: (percent) => {
          this.typed.commission = percent
        },
      })}
    </div>`
  }

  private async save(input: HTMLInputElement): Promise<void> {
    // Both inputs share one listener on the surrounding element, so the id tells them apart. It
    // relies on the prefix 'pp' given in draw(); whatever is not 'pp-rate' counts as commission.
    const key = input.id === 'pp-rate' ? 'rate' : 'commission'
    const value = this.typed[key]
    // Nothing typed is waiting, for example when focus leaves a field that was not touched or is
    // already stored.
    if (value === undefined) return
    // The other field goes in as an empty form has it. That is harmless because only the column of
    // this key is read below.
    const columns = payColumnsOf({ ...payFormOf(), [key]: value })
    const column = key === 'rate' ? 'hourly_rate' : 'commission_pct'
    const fault = payFault(key, columns[column])
    setFieldError(input, fault)
    if (fault) return
    try {
      await savePay(this.id, () => ({ [column]: columns[column] }))
      // What was typed meanwhile is stored by its own change.
      if (this.typed[key] === value) delete this.typed[key]
    } catch (error) {
      // The typed value stays in place after a failure, so a redraw does not lose it and another
      // change can send it.
      showToast(failureText('Pay not saved:', error), 'error')
      setFieldError(input, isUnanswered(error) ? 'No answer' : 'Not saved')
    }
  }
}
