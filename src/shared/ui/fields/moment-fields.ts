/*
 * Draws a day and a time as one named field, and two such fields as a range. Nothing is stored
 * here: a pick copies the value the template was drawn with, replaces what was picked, and hands
 * the result to `onPick`. The caller has to draw again with that result, or the next pick starts
 * from the old value.
 */
import './moment-fields.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { timeChoices } from '../../rules/jobs/schedule.ts'
import { type Moment, type Span, spanProblem, withStart } from '../../rules/jobs/span.ts'
import { formatTime } from '../../rules/values/locale.ts'
import { datePicker, timePicker } from './date-time-fields.ts'

export interface MomentFieldOptions {
  /** The id of the day; the time's ends in `-time`. */
  id: string
  label: string
  /**
   * With an empty time, the time picker gets a dash as its empty choice.
   */
  value: Moment
  help?: string
  /** Shown under the pickers; a sheet's `validate` puts its own message there. */
  error?: string
  disabled?: boolean
  onPick?: (value: Moment) => void
}

/** A day and a time that belong together. */
export function momentField(options: MomentFieldOptions): TemplateResult {
  const { id, label, value, help, error, disabled, onPick } = options
  // Both pickers point to the same text, and an error goes before the help: `due` leads to
  // `due-err` while there is an error, otherwise to `due-help` if help is given.
  const shared = { disabled, invalid: Boolean(error), describedBy: error ? `${id}-err` : help && `${id}-help` }
  return html`<div class="fld" role="group" aria-labelledby="${id}-label">
    <span class="fld-label" id="${id}-label">${label}</span>
    <div class="flow mom-pair">
      ${datePicker({
        ...shared,
        id,
        name: `${label}, date`,
        value: value.date,
        onPick: (date) => onPick?.({ ...value, date }),
      })}
      ${timePicker({
        ...shared,
        id: `${id}-time`,
        name: `${label}, time`,
        value: value.time,
        choices: timeChoices(0, value.time),
        emptyChoice: value.time ? undefined : '—',
        fmtTime: formatTime,
        onPick: (time) => onPick?.({ ...value, time }),
      })}
    </div>
    ${help ? html`<p class="fld-help" id="${id}-help">${help}</p>` : nothing}
    <p class="fld-err" id="${id}-err" role="alert">${error || nothing}</p>
  </div>`
}

export interface MomentRangeOptions {
  /** Ids begin with it: `<id>-start`, `<id>-end`. */
  id: string
  startLabel?: string
  endLabel?: string
  value: Span
  disabled?: boolean
  /**
   * Gets the whole span: a new start goes through `withStart`, a new end is taken as picked, even
   * if `spanProblem` then objects.
   */
  onPick?: (value: Span) => void
}

/** From one moment to another. Another start takes the end along. */
export function momentRange(options: MomentRangeOptions): TemplateResult {
  // An id of `visit` gives the pickers `visit-start`, `visit-start-time`, `visit-end` and
  // `visit-end-time`.
  const { id, startLabel = 'Start', endLabel = 'End', value, disabled, onPick } = options
  return html`<div class="stack-3">
    ${momentField({
      id: `${id}-start`,
      label: startLabel,
      value: value.start,
      disabled,
      onPick: (start) => onPick?.(withStart(value, start)),
    })}
    ${momentField({
      id: `${id}-end`,
      label: endLabel,
      value: value.end,
      error: spanProblem(value),
      disabled,
      onPick: (end) => onPick?.({ ...value, end }),
    })}
  </div>`
}
