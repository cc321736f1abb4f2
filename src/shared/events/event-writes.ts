import { logActivity } from '../business/activity-log.ts'
import { loadEvents } from '../business/answers.ts'
import { db } from '../business/backend.ts'
import { buildPayload, type EventForm, type EventRow, type eventColumns, type Scope } from '../rules/calendar/events.ts'
import type { Changes } from '../rules/values/changes-since.ts'
import { showToast } from '../ui/layers/toast.ts'

/**
 * Events are written by the back end, which knows all dates of a series. Then all events are read again. A refusal is thrown with a message for the person.
 */

const OFFLINE = 'Working offline. Try again when you are back online.'
const FAILED = 'Could not save the event.'

export type EventEdit = Changes<EventForm, ReturnType<typeof eventColumns>>

interface Answer {
  error: { message: string } | null
  status: number
}

async function written(call: PromiseLike<Answer>): Promise<void> {
  const { error, status } = await call
  // Also after a failure: without an answer nobody knows what is stored.
  void loadEvents()
  // Without a status nobody answered.
  if (error) throw status && error.message ? error : new Error(status ? FAILED : OFFLINE)
}

/** With the same id a second try makes no second event. */
export async function createEvent(form: EventForm, id: string): Promise<void> {
  const event = buildPayload(form)
  await written(db.rpc('event_save', { p_event: { ...event, new_id: id }, p_scope: 'one' }))
  report('created', undefined, event.title)
  showToast('Event created.', 'success')
}

export async function changeEvent(id: string, edit: EventEdit, scope: Scope): Promise<void> {
  const changes = { ...edit.columns(), tags: edit.list('tags'), employee_ids: edit.list('employeeIds') }
  await written(db.rpc('event_save', { p_event: { id, changes }, p_scope: scope }))
  report('updated', id, edit.form.title.trim())
  showToast('Event saved.', 'success')
}

export async function deleteEvent(row: EventRow, scope: Scope): Promise<void> {
  await written(db.rpc('event_delete', { p_id: row.id, p_scope: scope }))
  report('deleted', row.id, row.title ?? '')
  showToast(scope === 'one' ? 'Event deleted.' : 'Events deleted.', 'success')
}

function report(action: 'created' | 'updated' | 'deleted', id: string | undefined, title: string): void {
  logActivity('event', action, { id, ref: title }, `Event "${title}" ${action}`)
}
