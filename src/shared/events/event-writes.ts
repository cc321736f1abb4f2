import { logLine, telling } from '../business/activity-log.ts'
import { loadEvents } from '../business/answers.ts'
import { db } from '../business/backend.ts'
import { once } from '../business/once.ts'
import { isUndone } from '../platform/refusals.ts'
import { buildPayload, type EventForm, type EventRow, type eventColumns, type Scope } from '../rules/calendar/events.ts'
import type { Changes } from '../rules/values/changes-since.ts'
import { showToast } from '../ui/layers/toast.ts'

/**
 * Events are written by the back end, which knows all dates of a series. Then all events are read again. A refusal is thrown with a message for the person.
 */

export type EventEdit = Changes<EventForm, ReturnType<typeof eventColumns>>

interface Answer {
  error: { message: string } | null
}

/** The same once more changes nothing, so where no answer came it is sent again: awaiting the call does that. */
async function written(call: PromiseLike<Answer>): Promise<void> {
  const first = await call
  const { error } = first.error && !isUndone(first.error) ? await call : first
  // Also after a failure: without an answer nobody knows what is stored.
  void loadEvents()
  if (error) throw error.message ? error : new Error('Could not save the event.')
}

/** With the same id a second try makes no second event. */
export async function createEvent(form: EventForm, ownId: string): Promise<void> {
  const event = buildPayload(form)
  await once(
    ['event', event],
    (id) => {
      const save = db.rpc('event_save', { p_event: { ...event, new_id: id }, p_scope: 'one' })
      return written(telling(save, lineOf('created', null, event.title, id)))
    },
    ownId,
  )
  showToast('Event created.', 'success')
}

export async function changeEvent(id: string, edit: EventEdit, scope: Scope, lineId: string): Promise<void> {
  const changes = { ...edit.columns(), tags: edit.list('tags'), employee_ids: edit.list('employeeIds') }
  const save = db.rpc('event_save', { p_event: { id, changes }, p_scope: scope })
  await written(telling(save, lineOf('updated', id, edit.form.title.trim(), lineId)))
  showToast('Event saved.', 'success')
}

export async function deleteEvent({ id, title }: EventRow, scope: Scope): Promise<void> {
  const remove = db.rpc('event_delete', { p_id: id, p_scope: scope })
  await written(telling(remove, lineOf('deleted', id, title ?? '')))
  showToast(scope === 'one' ? 'Event deleted.' : 'Events deleted.', 'success')
}

const lineOf = (action: 'created' | 'updated' | 'deleted', id: string | null, title: string, lineId?: string) =>
  logLine('event', action, { id, ref: title }, `Event "${title}" ${action}`, lineId)
