/*
 * Draws the day, start and end of a job and writes each choice into the caller's state object.
 * Picks in the template become partial changes for `edit`, which merges them, draws again and
 * reports the accepted ones. The end has no place of its own in the state: it is worked out by
 * `endOf` for every draw, and a picked end goes back through `endChange`. A caller that alters the
 * state from outside has to call `render` on the handle.
 */
import './schedule.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { durationLabel, endChange, endOf, type ScheduleState, timeChoices } from '../rules/jobs/schedule.ts'
import { datePicker, timePicker } from '../ui/fields/date-time-fields.ts'
import { segmented } from '../ui/fields/segmented.ts'

export { dateLabel, durationLabel, endDate, endOf, labelOf, minutesOf, startDate } from '../rules/jobs/schedule.ts'

export interface FieldsOptions {
  /** Prefix of the ids. */
  idp?: string
  /** Turns a stored clock label into the one that people read. */
  fmtTime?: (label: string) => string
}

export interface ScheduleFieldsOptions extends FieldsOptions {
  /**
   * Gets the same object that was mounted, already changed, and not a copy.
   */
  onChange?: (state: ScheduleState) => void
}

export interface FieldsHandle {
  render(): void
}

/**
 * Given to `timeChoices` for the start, while the end row passes 0, so its choices are not bound
 * to this first start.
 */
const FIRST_START = 5 * 60

/**
 * Day, start and end of a job. The fields edit the caller's state in place and draw only inside their own element.
 * Mounting again on the same element goes on with the state given then.
 */
export function mount(host: HTMLElement, state: ScheduleState, options: ScheduleFieldsOptions = {}): FieldsHandle {
  const draw = () => render(fields(state, options, edit), host)
  const edit = (change: Partial<ScheduleState> | null) => {
    Object.assign(state, change)
    // Also after a refused choice, so that the pickers show the state again.
    draw()
    // A change that carries a `scheduleError` is merged and shown, but the caller does not hear of
    // it.
    if (change && !change.scheduleError) options.onChange?.(state)
  }
  // The first draw has to come after both constants, because `draw` hands `edit` on and reading it
  // earlier would throw.
  draw()
  return { render: draw }
}

/**
 * Null stands for a refused choice: the state stays as it is and is only drawn again.
 */
type Edit = (change: Partial<ScheduleState> | null) => void

function fields(state: ScheduleState, { idp = 'sf', fmtTime }: ScheduleFieldsOptions, edit: Edit): TemplateResult {
  const { scheduleError } = state
  // May be empty, and then the label of the segment goes without its parentheses.
  const duration = durationLabel(state.duration)
  const date = (name: string) =>
    datePicker({
      id: `${idp}-date`,
      name,
      value: state.date,
      // A job keeps a day once it has one here: emptying the field is refused. Accepted picks set
      // `scheduleError` to undefined, which takes away an earlier message.
      onPick: (day) => edit(day ? { date: day, scheduleError: undefined } : null),
    })
  return html`<div class="stack-3">
    ${segmented({
      label: 'Schedule type',
      className: 'sf-type',
      value: state.allDay ? 'day' : 'timed',
      segments: [
        { value: 'timed', label: `Estimated duration${duration ? ` (${duration})` : ''}` },
        { value: 'day', label: 'All day' },
      ],
      onPick: (type) => edit({ allDay: type === 'day', scheduleError: undefined }),
    })}
    ${
      state.allDay
        ? row('Date', date('Date'))
        : html`${row(
            'Start',
            date('Start date'),
            timePicker({
              id: `${idp}-time`,
              name: 'Start time',
              value: state.time,
              choices: timeChoices(FIRST_START, state.time),
              emptyChoice: state.time ? undefined : '—',
              fmtTime,
              onPick: (time) => edit({ time, scheduleError: undefined }),
            }),
          )}
          ${endRow(state, idp, fmtTime, edit)}`
    }
    <p class="fld-err" id="${idp}-sf-err" role="alert">${scheduleError ?? nothing}</p>
  </div>`
}

function endRow(state: ScheduleState, idp: string, fmtTime: FieldsOptions['fmtTime'], edit: Edit): TemplateResult {
  const end = endOf(state)
  const [dateId, timeId] = [`${idp}-end-date`, `${idp}-end-time`]
  // While no end can be worked out, both pickers are shown disabled, so the row keeps its place.
  // The hint appears only once a day is set.
  if (!end) {
    return html`${row(
      'End',
      datePicker({ id: dateId, name: 'End date', value: state.date, disabled: true }),
      timePicker({ id: timeId, name: 'End time', value: '', placeholder: '—', choices: [], disabled: true }),
    )}
    ${state.date ? html`<p class="fld-help">Pick a start time and the end fills in from the services.</p>` : nothing}`
  }
  // The error marks the end pickers alone. They refer to the message at the foot of the fields by
  // its id, and only while it has a text.
  const invalid = Boolean(state.scheduleError)
  const describedBy = invalid ? `${idp}-sf-err` : undefined
  return row(
    'End',
    datePicker({
      id: dateId,
      name: 'End date',
      value: end.date,
      invalid,
      describedBy,
      // The other half of the end is kept: with an end of 2026-05-04 11:00 AM, picking 2026-05-05
      // asks for 2026-05-05 11:00 AM.
      onPick: (day) => edit(day ? endChange(state, { ...end, date: day }) : null),
    }),
    timePicker({
      id: timeId,
      name: 'End time',
      value: end.time,
      choices: timeChoices(0, end.time),
      invalid,
      describedBy,
      fmtTime,
      onPick: (time) => edit(endChange(state, { ...end, time })),
    }),
  )
}

/**
 * An all-day job passes no `time`, and the row then holds the date alone.
 */
const row = (label: string, date: TemplateResult, time?: TemplateResult) => html`<div class="sf-row">
  <span class="fld-label">${label}</span>
  <div class="flow sf-pair"><div class="fld">${date}</div>${time ?? nothing}</div>
</div>`
