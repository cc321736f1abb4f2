/*
 * Runs the sheet shared by fees and discounts, for a line with a name and either an amount or a
 * percentage. The caller supplies the texts, the quick picks, the check and the save call. One
 * form object holds the input: typing and picking both change it through `change`, which redraws,
 * and `check` and `save` read that same object.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { openMoneySheet } from '../../../shared/money/money-sheet.ts'
import { newId } from '../../../shared/rules/values/new-id.ts'
import {
  type AmountOrPercent,
  type AmountOrPercentOptions,
  amountOrPercent,
} from '../../../shared/ui/fields/amount-or-percent.ts'
import { filters } from '../../../shared/ui/lists/filters.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'

export interface NamedValue extends AmountOrPercent {
  name: string
}

interface NamedValueSheet {
  jobId: string
  title: string
  saveLabel: string
  busyLabel: string
  /** What one tap fills in. */
  picks: { title: string; otherwise?: string; choices: { label: string; given: Partial<NamedValue> }[] }
  name: { label: string; placeholder: string }
  /** The first kind is the one to begin with. */
  value: Pick<AmountOrPercentOptions, 'label' | 'kinds' | 'placeholder'>
  /**
   * A message for each field that is wrong; an empty or missing one means the field is fine.
   */
  check: (form: NamedValue) => { name?: string; value?: string }
  /** Gets the id of the line, and may be asked again while nobody answers. */
  save: (form: NamedValue, id: string) => Promise<void>
}

/** Adds a line to a job's price that has a name and comes to an amount or a percentage. */
export function openNamedValue(options: NamedValueSheet): void {
  const { jobId, title, saveLabel, busyLabel, picks, name, value, check, save } = options
  // Made once per opening, so every attempt to save carries the same line id.
  const id = newId()
  // The list of kinds must not be empty, since the first one is read without a check.
  const form: NamedValue = { name: '', kind: value.kinds[0]!.value, value: null }
  // Merges into the existing object instead of replacing it, so fields that `to` leaves out keep
  // their values. A pick that gives only a name does not clear a typed value.
  const change = (to: Partial<NamedValue>) => {
    Object.assign(form, to)
    sheet.redraw()
  }
  const sheet = openMoneySheet(jobId, {
    title,
    saveLabel,
    busyLabel,
    body: () => html`
      ${picks.choices.length ? pickLine() : nothing}
      ${TovrenaEditSheet.field({
        id: 'jpr-name',
        label: name.label,
        value: form.name,
        attrs: { maxlength: 60, placeholder: name.placeholder, autocomplete: 'off' },
        onInput: (name) => change({ name }),
      })}
      ${amountOrPercent({ ...value, id: 'jpr-value', given: form, onChange: change })}
    `,
    validate: () => {
      const problems = check(form)
      // The keys are the ids of the two fields, which ties each message to its input.
      return { 'jpr-name': problems.name ?? '', 'jpr-value': problems.value ?? '' }
    },
    onSave: () => save(form, id),
  })

  function pickLine(): TemplateResult {
    // Only the fields a pick fills in are compared. A reason that gives just a name stays chosen
    // while a value is typed, but a saved fee of 25 is no longer chosen once the value becomes 30.
    const isChosen = ({ given }: (typeof picks.choices)[number]) =>
      Object.entries(given).every(([key, value]) => form[key as keyof NamedValue] === value)
    // Picks are identified by their position as text. If none matches, `findIndex` gives -1, and
    // "-1" is the value of no pick.
    return html`<div class="fld">
      <span class="fld-label" aria-hidden="true">${picks.title}</span>
      ${filters({
        label: picks.title,
        filters: picks.choices.map(({ label }, i) => ({ value: String(i), label })),
        value: String(picks.choices.findIndex(isChosen)),
        onPick: (i) => change(picks.choices[Number(i)]!.given),
      })}
      ${picks.otherwise ? html`<span class="fld-label">${picks.otherwise}</span>` : nothing}
    </div>`
  }
}
