/*
 * Lets a person set the day and time at which the vehicle comes, working straight on the caller's
 * schedule state. Each pick or clear goes through `edit`, which merges the change into that state,
 * drops an error that no longer applies and draws the whole block again. What is shown thus comes
 * from the state alone. A caller that changes the state itself, for instance by setting
 * `dropoffError`, must call the returned `render` to make it visible.
 */
import './schedule.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { dropoffProblem, type ScheduleState, timeChoices } from '../rules/jobs/schedule.ts'
import { datePicker, dropTyping, timePicker } from '../ui/fields/date-time-fields.ts'
import type { FieldsHandle, FieldsOptions } from './schedule-fields.ts'

/**
 * Built once for every mount. A stored time that is not among these is put in front of them in
 * `fields`, so that the picker can still show it.
 */
const TIMES = timeChoices(5 * 60)

/**
 * When the customer brings the vehicle of a shop job, if not at the start. Works on the state of the schedule fields.
 * Who saves asks `dropoffProblem` first and shows its answer here as the state's `dropoffError`.
 */
export function mountFields(host: HTMLElement, state: ScheduleState, options: FieldsOptions = {}): FieldsHandle {
  const draw = () => render(fields(state, options, edit), host)
  const edit = (change: Partial<ScheduleState>) => {
    Object.assign(state, change)
    // An edit can take the error away but never sets one, so nobody is warned halfway through
    // their input. While any problem remains, the old message stays.
    if (state.dropoffError && !dropoffProblem(state)) state.dropoffError = ''
    draw()
  }
  draw()
  return { render: draw }
}

/** The form around need not hear of these fields: they change nothing else in it. */
const keep = (event: Event) => event.stopPropagation()

function fields(
  state: ScheduleState,
  { idp = 'do', fmtTime }: FieldsOptions,
  edit: (change: Partial<ScheduleState>) => void,
): TemplateResult {
  const { dropoffDate, dropoffTime, dropoffError } = state
  const invalid = Boolean(dropoffError)
  const clear = ({ currentTarget }: Event) => {
    dropTyping((currentTarget as HTMLElement).closest('.do-field')!)
    edit({ dropoffDate: '', dropoffTime: '', dropoffError: '' })
    // With both values empty the redraw has just removed the Clear button, and the focus with it,
    // so the date field takes it over.
    document.getElementById(`${idp}-date`)?.focus()
  }
  return html`<div class="do-field" @input=${keep} @change=${keep}>
    <div class="apart do-field-head">
      <span class="fld-label" id="${idp}-label">Drop-off</span>
      ${
        dropoffDate || dropoffTime
          ? html`<button type="button" class="btn btn-text" id="${idp}-clear" aria-label="Clear drop-off" @click=${clear}>
              Clear
            </button>`
          : nothing
      }
    </div>
    <div
      class="flow sf-pair"
      role="group"
      aria-labelledby="${idp}-label"
      aria-describedby="${idp}-help ${invalid ? `${idp}-err` : ''}"
    >
      <div class="fld">
        ${datePicker({
          id: `${idp}-date`,
          name: 'Drop-off date',
          value: dropoffDate,
          invalid,
          onPick: (day) => edit({ dropoffDate: day }),
        })}
      </div>
      ${timePicker({
        id: `${idp}-time`,
        name: 'Drop-off time',
        value: dropoffTime,
        placeholder: 'Any time',
        emptyChoice: 'Any time',
        choices: !dropoffTime || TIMES.includes(dropoffTime) ? TIMES : [dropoffTime, ...TIMES],
        fmtTime,
        onPick: (time) => edit({ dropoffTime: time }),
      })}
    </div>
    <p class="fld-help" id="${idp}-help">Leave empty to use the start time.</p>
    <p class="fld-err" id="${idp}-err" role="alert">${dropoffError || nothing}</p>
  </div>`
}
