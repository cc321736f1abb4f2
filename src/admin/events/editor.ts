import '../../shared/ui/event-types.css'
import './events.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { dayOfDate, WEEKDAYS } from '../../shared/rules/days.ts'
import {
  type EventForm,
  type EventRow,
  formOf,
  needsScope,
  newForm,
  SCOPES,
  type Scope,
  saveScopes,
  TYPES,
  typeSlug,
  validate,
} from '../../shared/rules/events.ts'
import { timeSlots } from '../../shared/rules/prefs.ts'
import * as TovrenaAssignPicker from '../../shared/ui/assign-picker.ts'
import { datePicker, timePicker } from '../../shared/ui/date-time-fields.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { icon } from '../../shared/ui/icons.ts'
import { segmented } from '../../shared/ui/segmented.ts'
import { state as calendar } from '../calendar/state.ts'
import { canDo, isManagerRole } from '../core/person.ts'
import { currentPrefs } from '../core/preferences.ts'
import { employeeFullName } from '../core/records/employee.ts'
import type { Screens } from '../core/screens.ts'
import { activeEmployees, activeShops } from '../core/store.ts'
import { customerBox } from './customer-box.ts'
import { deleteEvent, saveEvent } from './event-writes.ts'
import * as edits from './form-edits.ts'
import { askScope } from './scope-question.ts'

/** Changing an event takes the right to create: roles have no switch of their own for it. */
export const canManageEvents = (action: 'create' | 'delete') => isManagerRole() && canDo('events', action)

export function openEvent(row: EventRow): void {
  open(formOf(row, timeOptions()), row)
}

export function openNewEvent({ date, time, employeeIds = [] }: Parameters<Screens['openNewEvent']>[0] = {}): void {
  const form = newForm(timeOptions(), date ?? dayOfDate(calendar.selectedDate))
  if (time) edits.setStartTime(form, time, timeOptions())
  open({ ...form, employeeIds: [...employeeIds] }, null)
}

const timeOptions = () => timeSlots(currentPrefs.cal.hours)

function open(form: EventForm, row: EventRow | null): void {
  const canEdit = canManageEvents('create')
  const canDelete = row !== null && canManageEvents('delete')
  let scope: Scope = 'one'
  let busy = false
  let unchanged = ''

  const sheet = TovrenaEditSheet.open({
    title: canEdit ? (row ? 'Edit event' : 'New event') : 'Event',
    className: 'ev-sheet',
    saveLabel: 'Save event',
    body: () => html`
      ${fields(form, !canEdit, refresh)}
      ${canDelete ? deleteButton(busy, remove) : nothing}
    `,
    validate: () => errorsOf(form),
    isDirty: () => canEdit && edits.savedPart(form) !== unchanged,
    beforeSave: async () => {
      edits.addTypedTags(form)
      refresh()
      const answer = row && needsScope(row) ? await askSaveScope(form, row) : 'one'
      scope = answer ?? scope
      return answer !== null
    },
    onSave: () => whileBusy(() => saveEvent(form, row, scope)),
  })
  if (!canEdit) sheet.setFooterHidden(true)
  const picker = TovrenaAssignPicker.mount(sheet.body.querySelector<HTMLElement>('#ev-assign')!, {
    idp: 'ev-assign',
    people: activeEmployees().map((person) => ({
      id: person.supabaseId,
      name: employeeFullName(person),
      role: person.role,
    })),
    selected: form.employeeIds,
    disabled: !canEdit,
    emptyLabel: 'Choose who is on this event',
    moreLabel: 'Add someone',
    onChange: (ids) => {
      form.employeeIds = ids
    },
  })
  form.employeeIds = picker.get()
  unchanged = edits.savedPart(form)

  function refresh(focusId?: string): void {
    sheet.redraw()
    // One entry can put another one right.
    for (const control of sheet.body.querySelectorAll('[aria-invalid="true"]')) {
      TovrenaEditSheet.setFieldError(control, errorsOf(form)[control.id])
    }
    if (focusId) document.getElementById(focusId)?.focus()
  }

  async function whileBusy(work: () => Promise<void>): Promise<void> {
    busy = true
    sheet.redraw()
    try {
      await work()
    } finally {
      busy = false
      sheet.redraw()
    }
  }

  async function remove(): Promise<void> {
    if (!row || busy) return
    const chosen = needsScope(row) ? await askDeleteScope() : 'one'
    if (!chosen || !(await confirmDelete(row, chosen))) return
    sheet.setError('')
    sheet.setBusy(true)
    try {
      await whileBusy(() => deleteEvent(row, chosen))
      sheet.close('deleted')
    } catch (error) {
      sheet.setBusy(false)
      sheet.setError((error as Error).message)
    }
  }
}

const askSaveScope = (form: EventForm, row: EventRow) =>
  askScope({
    title: 'Save repeating event',
    message: 'This event repeats. Which events should change?',
    confirmLabel: 'Save event',
    scopes: saveScopes(form, row),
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

const FIELD_IDS = {
  title: 'ev-title',
  date: 'ev-date',
  endDate: 'ev-enddate',
  endTime: 'ev-endtime',
  repeatDays: 'ev-days',
  until: 'ev-until',
} as const

function errorsOf(form: EventForm): Record<string, string> {
  const errors = Object.entries(validate(form))
  return Object.fromEntries(errors.map(([field, message]) => [FIELD_IDS[field as keyof typeof FIELD_IDS], message]))
}

/** The whole form. Every entry changes the form's object and has it drawn again. */
function fields(form: EventForm, disabled: boolean, refresh: (focusId?: string) => void): TemplateResult {
  const edit =
    <V>(change: (value: V) => void) =>
    (value: V) => {
      change(value)
      refresh()
    }
  return html`
    ${segmented({
      id: 'ev-type',
      label: 'Type',
      className: 'ev-types',
      value: form.type,
      segments: TYPES.map((type) => ({ value: type, label: type, dot: `ev-dot ev-t-${typeSlug(type)}`, disabled })),
      onPick: edit((type) => edits.setType(form, type)),
    })}
    ${TovrenaEditSheet.field({
      id: 'ev-title',
      label: 'Title',
      value: form.title,
      attrs: { maxlength: 120, autocomplete: 'off', disabled },
      onInput: edit((title) => {
        form.title = title
      }),
    })}
    ${tagFields(form, disabled, refresh)}
    <div class="ev-group">${whenFields(form, disabled, edit)}</div>
    <div class="ev-group">${repeatFields(form, disabled, edit)}</div>
    <div class="fld" role="group" aria-labelledby="ev-assign-label">
      <span class="fld-label" id="ev-assign-label">Assigned</span>
      <div id="ev-assign"></div>
    </div>
    ${form.type === 'Consultation' ? customerBox({ form, disabled, onChange: refresh }) : nothing}
    <div class="ev-group">${accessFields(form, disabled, edit)}</div>
    ${TovrenaEditSheet.field({
      id: 'ev-notes',
      label: 'Notes',
      optional: true,
      tag: 'textarea',
      value: form.notes,
      attrs: { disabled },
      onInput: edit((notes) => {
        form.notes = notes
      }),
    })}
  `
}

type Edit = <V>(change: (value: V) => void) => (value: V) => void

function tagFields(form: EventForm, disabled: boolean, refresh: (focusId?: string) => void): TemplateResult {
  const removeTag = (tag: string) => {
    form.tags = form.tags.filter((other) => other !== tag)
    refresh('ev-tags')
  }
  const addTyped = () => {
    edits.addTypedTags(form)
    refresh()
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter') {
      event.preventDefault()
      addTyped()
    } else if (event.key === 'Backspace' && !form.tagDraft) {
      form.tags = form.tags.slice(0, -1)
      refresh()
    }
  }
  return html`<div class="ev-group" @keydown=${(event: KeyboardEvent) => {
    if ((event.target as Element).id === 'ev-tags') onKey(event)
  }} @focusout=${(event: FocusEvent) => {
    if ((event.target as Element).id === 'ev-tags') addTyped()
  }}>
    ${
      disabled
        ? html`<span class="fld-label">Tags</span>`
        : TovrenaEditSheet.field({
            id: 'ev-tags',
            label: 'Tags',
            optional: true,
            help: 'Press Enter or a comma to add a tag.',
            value: form.tagDraft,
            attrs: { autocomplete: 'off', enterkeyhint: 'done' },
            onInput: (text) => {
              form.tagDraft = text
              if (text.includes(',')) edits.addTypedTags(form)
              refresh()
            },
          })
    }
    <div class="ev-tag-list" id="ev-tag-list">
      ${form.tags.map((tag) =>
        disabled
          ? html`<span class="chip">${tag}</span>`
          : html`<button type="button" class="chip" aria-label="Remove tag ${tag}" @click=${() => removeTag(tag)}>
              ${tag}${icon('x', 'sm')}
            </button>`,
      )}
    </div>
  </div>`
}

const labelled = (id: string, label: string, control: TemplateResult) => html`<div class="fld">
  <label for=${id}>${label}</label>
  ${control}
  <p class="fld-err" id="${id}-err" role="alert"></p>
</div>`

function whenFields(form: EventForm, disabled: boolean, edit: Edit): TemplateResult {
  const options = timeOptions()
  const time = (id: string, label: string, value: string, onPick: (time: string) => void) =>
    labelled(id, label, timePicker({ id, value, disabled, choices: edits.timesWith(options, value), onPick }))
  const date = (id: string, label: string, value: string, onPick: (day: string) => void) =>
    labelled(id, label, datePicker({ id, value, disabled, onPick }))
  return html`
    ${TovrenaEditSheet.switchRow({
      id: 'ev-allday',
      label: 'All day',
      checked: form.allDay,
      disabled,
      onChange: edit((on) => {
        form.allDay = on
      }),
    })}
    <div class="es-grid2">
      ${date(
        'ev-date',
        'Start date',
        form.date,
        edit((day) => edits.setStartDate(form, day)),
      )}
      ${
        form.allDay
          ? nothing
          : time(
              'ev-time',
              'Start time',
              form.time,
              edit((label) => edits.setStartTime(form, label, options)),
            )
      }
      ${date(
        'ev-enddate',
        'End date',
        form.endDate,
        edit((day) => {
          form.endDate = day
        }),
      )}
      ${
        form.allDay
          ? nothing
          : time(
              'ev-endtime',
              'End time',
              form.endTime,
              edit((label) => {
                form.endTime = label
              }),
            )
      }
    </div>
    ${form.allDay ? nothing : html`<p class="fld-help">An event over several days covers the same hours each day.</p>`}
  `
}

function repeatFields(form: EventForm, disabled: boolean, edit: Edit): TemplateResult {
  const { repeat } = form
  return html`
    <div class="fld">
      <span class="fld-label">Repeat</span>
      ${segmented({
        id: 'ev-repeat',
        label: 'Repeat',
        value: repeat.freq,
        segments: [
          { value: 'none', label: 'Never', disabled },
          { value: 'daily', label: 'Daily', disabled },
          { value: 'weekly', label: 'Weekly', disabled },
          { value: 'monthly', label: 'Monthly', disabled },
        ],
        onPick: edit((freq) => edits.setFrequency(form, freq)),
      })}
    </div>
    ${repeat.freq === 'weekly' ? weekdayButtons(form, disabled, edit) : nothing}
    ${
      repeat.freq === 'none'
        ? nothing
        : html`<div class="fld">
          <span class="fld-label">Ends</span>
          ${segmented({
            id: 'ev-ends',
            label: 'Ends',
            value: repeat.ends,
            segments: [
              { value: 'never', label: 'Never', disabled },
              { value: 'on', label: 'On date', disabled },
            ],
            onPick: edit((ends) => {
              repeat.ends = ends
            }),
          })}
        </div>`
    }
    ${
      repeat.freq !== 'none' && repeat.ends === 'on'
        ? labelled(
            'ev-until',
            'End repeat on',
            datePicker({
              id: 'ev-until',
              value: repeat.until,
              disabled,
              onPick: edit((day) => {
                repeat.until = day
              }),
            }),
          )
        : nothing
    }
  `
}

function weekdayButtons(form: EventForm, disabled: boolean, edit: Edit): TemplateResult {
  const toggle = edit((weekday: number) => edits.toggleWeekday(form, weekday))
  return html`<div class="fld">
    <span class="fld-label" id="ev-days-label">On</span>
    <div class="ev-days" id="ev-days" role="group" aria-labelledby="ev-days-label">
      ${WEEKDAYS.map(
        (name, weekday) => html`<button
          type="button"
          aria-label=${name}
          aria-pressed=${form.repeat.weekdays.includes(weekday)}
          ?disabled=${disabled}
          @click=${() => toggle(weekday)}
        >
          ${name[0]}
        </button>`,
      )}
    </div>
    <p class="fld-err" id="ev-days-err" role="alert"></p>
  </div>`
}

function accessFields(form: EventForm, disabled: boolean, edit: Edit): TemplateResult {
  return html`
    ${TovrenaEditSheet.switchRow({
      id: 'ev-private',
      label: 'Private',
      help: 'Only Owners, Managers and the people assigned can see it.',
      checked: form.isPrivate,
      disabled,
      onChange: edit((on) => {
        form.isPrivate = on
      }),
    })}
    ${TovrenaEditSheet.switchRow({
      id: 'ev-blocks',
      label: 'Block online bookings',
      help: 'Customers can’t book online during this event.',
      checked: form.blocks,
      disabled,
      onChange: edit((on) => {
        form.blocks = on
        form.blockTouched = true
      }),
    })}
    ${
      form.blocks
        ? TovrenaEditSheet.field({
            id: 'ev-place',
            label: 'Only at',
            value: form.place,
            options: [
              ['', 'All places'],
              ['field', 'Field service'],
              ...activeShops().map(({ id, name }) => [id, name] as const),
            ],
            attrs: { disabled },
            onInput: edit((place) => {
              form.place = place
            }),
          })
        : nothing
    }
  `
}

const deleteButton = (busy: boolean, remove: () => void) => html`<div class="es-danger-zone">
  <button type="button" class="btn btn-danger-text" aria-disabled=${busy} @click=${remove}>
    ${icon('trash')} Delete event
  </button>
</div>`
