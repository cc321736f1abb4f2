import { logActivity } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { loadEvents } from '../business/taking.ts'
import { buildPayload, type EventForm, type EventRow, type Scope } from '../rules/events.ts'
import { showToast } from '../ui/toast.ts'

/**
 * Events are written by the back end, which knows all dates of a series. The calendar changes only after it agreed: then
 * all events are read again. A refusal is thrown with a message for the person.
 */

const OFFLINE = 'Working offline. Try again when you are back online.'
const FAILED = 'Could not save the event.'

interface Answer {
  error: { message: string } | null
  status: number
}

async function agreed(call: PromiseLike<Answer>): Promise<void> {
  const { error, status } = await call
  // Without a status nobody answered.
  if (error) throw new Error(status ? error.message || FAILED : OFFLINE)
}

/** `newId` is for an event that there is not yet. */
export async function saveEvent(form: EventForm, row: EventRow | null, scope: Scope, newId: string): Promise<void> {
  const event = buildPayload(form, row)
  await agreed(db.rpc('event_save', { p_event: { ...event, new_id: newId }, p_scope: scope }))
  report(row ? 'updated' : 'created', row?.id, event.title)
  showToast(row ? 'Event saved.' : 'Event created.', 'success')
  void loadEvents()
}

export async function deleteEvent(row: EventRow, scope: Scope): Promise<void> {
  await agreed(db.rpc('event_delete', { p_id: row.id, p_scope: scope }))
  report('deleted', row.id, row.title ?? '')
  showToast(scope === 'one' ? 'Event deleted.' : 'Events deleted.', 'success')
  void loadEvents()
}

function report(action: 'created' | 'updated' | 'deleted', id: string | undefined, title: string): void {
  logActivity('event', action, { id, ref: title }, `Event "${title}" ${action}`)
}
