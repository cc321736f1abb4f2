/*
 * Draws the start and end fields of a work session and stores a correction once the person is done
 * with a field. Events of both fields reach one wrapper, whose handler reads the two inputs
 * together, checks them and hands only the altered ends to the given save function. Times are
 * shown and read in the business's time zone. When a needed time is missing or storing fails, the
 * fields return to the session's times.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { fromLocalInput, toLocalInput } from '../../shared/rules/time/clock-input.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { hideExample, hidesExample } from '../../shared/ui/fields/date-time-fields.ts'
import { faultOf, setFieldError } from '../../shared/ui/sheet/edit-sheet/errors.ts'
import { type JobPayRows, type PayChange, rightTimes, type Session, type Times, timesChange } from './job-pay-rows.ts'

/** Answers with what stands at the field when it may not be stored. */
export type Save = (change: PayChange, take: (rows: JobPayRows) => void, failed?: string) => Promise<string>

/** Browsers report a change with every key of a time. Half a time must not be stored, so a typed one waits for its end. */
let isTyping = false

/** When one person began and ended to work on a job, on the business's clock. */
export function sessionFields(session: Session, save: Save): TemplateResult {
  const field = (column: 'started_at' | 'ended_at', label: string) => {
    const id = `jpay-${column}-${session.id}`
    return html`<div class="fld">
      <label for=${id}>${label}</label>
      <input type="datetime-local" max="9999-12-31T23:59" id=${id} name=${column} .value=${toLocalInput(session[column], TovrenaTZ.current())} ${hidesExample()} />
      <p class="fld-err" role="alert"></p>
    </div>`
  }
  // currentTarget is the wrapper around both fields, not the field that fired. It is empty once
  // the event is over, so it is read before anything waits.
  const store = (event: Event) => change(event.currentTarget as HTMLElement, session, save)
  // A choice made without keys is stored at its change event. After a key press those events are
  // skipped, and leaving the field stores the result. Moving from one field to the other counts as
  // leaving, so each end is stored by itself.
  return html`<div
    class="jpay-times"
    @keydown=${() => {
      isTyping = true
    }}
    @change=${(event: Event) => isTyping || store(event)}
    @focusout=${(event: Event) => {
      isTyping = false
      void store(event)
    }}
  >
    ${field('started_at', 'Started')}${field('ended_at', 'Ended')}
    ${session.ended_at ? nothing : html`<p class="jpay-running">Still working</p>`}
    ${session.estimated && session.ended_at ? unconfirmed(session, save) : nothing}
  </div>`
}

function unconfirmed(session: Session, save: Save): TemplateResult {
  const confirm = () =>
    save(rightTimes(session), (rows) => {
      rows.sessions = rows.sessions.map((other) => (other.id === session.id ? { ...other, estimated: false } : other))
    })
  return html`<p class="jpay-running">
    Work went on past the last day planned. This time doesn't count until you correct or confirm it.
    <button type="button" class="btn btn-text" @click=${confirm}>Confirm times</button>
  </p>`
}

async function change(row: HTMLElement, session: Session, save: Save): Promise<void> {
  const zone = TovrenaTZ.current()
  // Relies on the order in which the fields are drawn: start first, then end.
  const [start, end] = [...row.querySelectorAll('input')] as [HTMLInputElement, HTMLInputElement]
  // Goes back to the session this row was drawn with and leaves the error texts in place, so the
  // person still sees why.
  const putBack = () => {
    start.value = toLocalInput(session.started_at, zone)
    end.value = toLocalInput(session.ended_at, zone)
    for (const field of [start, end]) hideExample(field)
  }
  /** The field has no seconds: a time that nobody touched keeps its own. */
  const read = ({ value }: HTMLInputElement, stored: string | null) =>
    value === toLocalInput(stored, zone) ? stored : fromLocalInput(value, zone)
  // As it was understood: 01/05/27 is a day of 2027.
  for (const field of [start, end]) field.value &&= toLocalInput(fromLocalInput(field.value, zone), zone)
  // With a stored start at 09:30:42 the field shows 09:30. Left alone, it gives back the stored
  // value with its 42 seconds; set to 09:31, it gives a new time.
  const started_at = read(start, session.started_at)
  const ended_at = read(end, session.ended_at)

  setFieldError(start, started_at ? '' : faultOf(start) || 'Add the start time.')
  setFieldError(end, faultOf(end) || endFault(session, started_at, ended_at))
  // Puts both back when the start is missing, when the end of a finished session was emptied, or
  // when the end is half typed. An empty end is fine while the session is still running.
  if (!started_at || (!ended_at && (session.ended_at || faultOf(end)))) return putBack()
  // Both times are there, but the end does not come after the start. What was typed stays, so that
  // it can be corrected.
  if (end.ariaInvalid === 'true') return
  const times: Times = {
    ...(started_at !== session.started_at && { started_at }),
    ...(ended_at !== session.ended_at && { ended_at }),
  }
  // Merely passing through the fields also ends up here, and then there is nothing to send.
  if (!Object.keys(times).length) return
  const problem = await save(
    timesChange(session, times),
    (rows) => {
      rows.sessions = rows.sessions.map((other) =>
        other.id === session.id ? { ...other, ...times, estimated: false } : other,
      )
    },
    'Time not saved',
  )
  // The answer is empty when the times were stored and holds a text when they were not.
  if (problem) putBack()
}

function endFault(session: Session, start: string | null, end: string | null): string {
  // A session that never had an end may stay without one; an end that was there cannot be removed.
  if (!end) return session.ended_at ? 'Add the end time.' : ''
  // Compares moments, not texts, and equal ones fail, too: 10:00 to 10:00 is refused.
  return start && Date.parse(end) <= Date.parse(start) ? 'The end has to be after the start.' : ''
}
