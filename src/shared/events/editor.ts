/*
 * Opens the sheet that shows, edits, creates or deletes a calendar event. A RecordForm holds the
 * entries and knows the stored row, the fields change its form object, and refresh draws the sheet
 * again. Before a save, beforeSave takes in typed tags, asks for the scope of a repeating event
 * and has lost dates confirmed; save then writes with that scope. A delete asks for its own scope
 * and a confirmation. The saved scope, and how far a save with a lost answer may have got, live as
 * long as the sheet.
 */
import { newId } from '../rules/values/new-id.ts'
import './event-types.css'
import './events.css'
import { html, nothing } from 'lit-html'
import { readEventsAgain } from '../business/answers.ts'
import { assignable } from '../business/job-view.ts'
import { mayDo } from '../business/person.ts'
import { RecordForm } from '../business/record-form.ts'
import type { Screens } from '../business/screens.ts'
import { activeEmployees, onChange, records } from '../business/store.ts'
import { deviceToday } from '../business/today.ts'
import { isUndone } from '../platform/refusals.ts'
import {
  type EventForm,
  type EventRow,
  endsEarlier,
  eventColumns,
  formOf,
  movedEnd,
  needsScope,
  newForm,
  SCOPES,
  type Scope,
  saveScopes,
  TOGETHER,
  validate,
} from '../rules/calendar/events.ts'
import { dayOfDate } from '../rules/time/days.ts'
import * as TovrenaAssignPicker from '../ui/fields/assign-picker.ts'
import { icon } from '../ui/page/icons.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { eventFields, timeOptions } from './event-fields.ts'
import { changeEvent, createEvent, deleteEvent, type EventEdit } from './event-writes.ts'
import * as edits from './form-edits.ts'
import { askScope } from './scope-question.ts'

export function openEvent(row: EventRow): void {
  // Falls back on the row it was opened with when it is called without a stored one.
  open((stored = row) => formOf(stored, timeOptions()), row)
}

export function openNewEvent({ date, time, employeeIds = [] }: Parameters<Screens['openNewEvent']>[0] = {}): void {
  const form = newForm(timeOptions(), date ?? dayOfDate(deviceToday()))
  if (time) edits.setStartTime(form, time, timeOptions())
  // The ids are copied, so the form has a list of its own and the caller's stays as it was.
  open(() => ({ ...form, employeeIds: [...employeeIds] }), null)
}

function open(formOfRow: (stored?: EventRow) => EventForm, opened: EventRow | null): void {
  const canEdit = mayDo('saveEvent')
  const mayDelete = mayDo('deleteEvents')
  // Made once per sheet, so a new event that is saved again after a failure keeps the same id.
  const id = opened?.id ?? newId()
  // Looks the event up anew at each call, since the store may change while the sheet is open.
  // Undefined for a new event and for one that is no longer in the store.
  const stored = () => (opened ? (records.events.get(id)?.row as EventRow | undefined) : undefined)
  const edit = new RecordForm({
    find: stored,
    form: formOfRow,
    columns: eventColumns,
    together: TOGETHER,
    lists: ['tags', 'employeeIds'],
    aside: ['blockTouched', 'weekdaysTouched', 'tagDraft', 'custQuery'],
    along: { endDate: (former, { date }) => movedEnd(former, date) },
    read: opened ? () => readEventsAgain([id]) : undefined,
    // The people picker is mounted once and isn't part of the template, so it has to be told of
    // the new list. It is created further down, so this may run only after that.
    redraw: () => picker.set(form.employeeIds),
  })
  const { form } = edit
  const lineId = newId()
  let scope: Scope = 'one'
  /** As far as a save reached whose answer got lost. */
  let reached: Scope = 'one'

  const sheet = TovrenaEditSheet.open({
    title: canEdit ? (opened ? 'Edit event' : 'New event') : 'Event',
    className: 'ev-sheet',
    saveLabel: 'Save event',
    body: () => html`
      ${eventFields({ form, disabled: !canEdit, kept: mayDelete ? undefined : stored(), refresh })}
      ${opened && mayDelete ? deleteButton(remove) : nothing}
    `,
    validate: () => ({
      ...errorsOf(form),
      ...(!mayDelete && endsEarlier(form, stored()) && { 'ev-until': 'You may not delete the events after this day.' }),
    }),
    isDirty: () => canEdit && edit.isDirty,
    // The order matters: typed tags have to be in the form before it is saved, and the scope has
    // to be known before confirmEnd words its question.
    beforeSave: async () => {
      edits.addTypedTags(form)
      refresh()
      const answer = needsScope(stored()) ? await askSaveScope(edit, reached) : 'one'
      // A cancelled question gives null, which leaves the former scope in place and stops the save
      // in the next line.
      scope = answer ?? scope
      // Compares with the row as it is now, which may have changed while the scope was being
      // asked.
      return answer !== null && (!endsEarlier(form, stored()) || confirmEnd(form, scope))
    },
    onSave: save,
    onClose: () => {
      stop()
      edit.close()
    },
  })
  // Redraws when the store changes, until onClose ends it; otherwise a closed sheet would still be
  // redrawn.
  const stop = onChange(() => sheet.redraw())
  if (!canEdit) sheet.setFooterHidden(true)
  // Needs the body to be drawn already, as eventFields puts the empty element there.
  const picker = TovrenaAssignPicker.mount(sheet.body.querySelector<HTMLElement>('#ev-assign')!, {
    idp: 'ev-assign',
    people: activeEmployees().map(assignable),
    selected: form.employeeIds,
    disabled: !canEdit,
    emptyLabel: 'Choose who is on this event',
    moreLabel: 'Add someone',
    onChange: (ids) => {
      form.employeeIds = ids
    },
  })

  // Draws before it moves the focus, because the element may appear only with this drawing.
  function refresh(focusId?: string): void {
    sheet.redraw()
    if (focusId) document.getElementById(focusId)?.focus()
  }

  async function save(): Promise<void> {
    if (!opened) return createEvent(form, id)
    try {
      await changeEvent(id, edit, scope, lineId)
    } catch (error) {
      // Unless the error shows that nothing was written, the change may have arrived. The scope is
      // remembered, so the next question takes it into account.
      if (!isUndone(error)) reached = scope
      throw error
    }
  }

  async function remove(): Promise<void> {
    // If the event has left the store meanwhile, the row from opening still says what to delete. A
    // cancelled scope question or confirmation ends it without a change.
    const row = stored() ?? opened
    if (!row) return
    const chosen = needsScope(row) ? await askDeleteScope() : 'one'
    if (!chosen || !(await confirmDelete(row, chosen))) return
    await sheet.run(() => deleteEvent(row, chosen), 'deleted')
  }
}

/**
 * The scopes on offer depend on whether the repeat or its end is being changed, and on how far an
 * earlier save may have reached.
 */
const askSaveScope = (edit: EventEdit, reached: Scope) =>
  askScope({
    title: 'Save repeating event',
    message: 'This event repeats. Which events should change?',
    confirmLabel: 'Save event',
    scopes: saveScopes(edit.writes('repeats', 'repeat_until'), reached),
  })

const askDeleteScope = () =>
  askScope({
    title: 'Delete repeating event',
    message: 'This event repeats. Which events should be deleted?',
    confirmLabel: 'Continue',
    scopes: SCOPES.map(({ value }) => value),
  })

const confirmDelete = (row: EventRow, scope: Scope) =>
  TovrenaEditSheet.confirm({
    title: `Delete ${row.title ? `“${row.title}”` : 'this event'}?`,
    message: SCOPES.find(({ value }) => value === scope)?.deleteMessage,
    confirmLabel: scope === 'one' ? 'Delete event' : 'Delete events',
    cancelLabel: 'Keep event',
    danger: true,
  })

/**
 * Names the events that will be lost. A repeat that goes on until an earlier day loses those after
 * that day; one set to never repeat loses all others of the series with the scope 'all', and
 * otherwise those after this one.
 */
function confirmEnd({ repeat }: EventForm, scope: Scope): Promise<boolean> {
  const repeats = repeat.freq !== 'none'
  const gone = repeats
    ? 'The events after that day'
    : scope === 'all'
      ? 'All other events in this series'
      : 'The events after this one'
  return TovrenaEditSheet.confirm({
    title: repeats ? 'End the repeat earlier?' : 'Stop repeating this event?',
    message: `${gone} will be deleted. This can’t be undone.`,
    confirmLabel: 'Delete events',
    cancelLabel: 'Keep events',
    danger: true,
  })
}

/**
 * Each key that validate can return needs its field's id here: the cast in errorsOf keeps the
 * compiler from noticing a gap.
 */
const FIELD_IDS = {
  title: 'ev-title',
  date: 'ev-date',
  endDate: 'ev-enddate',
  endTime: 'ev-endtime',
  repeatDays: 'ev-days',
  until: 'ev-until',
} as const

/**
 * Turns errors by form key into errors by element id, so a message under endDate comes out under
 * 'ev-enddate'.
 */
function errorsOf(form: EventForm): Record<string, string> {
  const errors = Object.entries(validate(form))
  return Object.fromEntries(errors.map(([field, message]) => [FIELD_IDS[field as keyof typeof FIELD_IDS], message]))
}

const deleteButton = (remove: () => void) => html`<div class="es-danger-zone">
  <button type="button" class="btn btn-danger-text" @click=${remove}>
    ${icon('trash')} Delete event
  </button>
</div>`
