/*
 * Draws the fields of the event form from the form object and keeps no state of its own. Entries
 * go through small helpers that change the form and then ask for a redraw, so parts that depend on
 * another value, such as times, weekdays or the end of a repeat, come and go at once. Changes that
 * take more than storing one value are left to form-edits.ts. Where the person may not delete
 * events, the repeat settings are limited by the stored row.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { currentPrefs } from '../business/preferences.ts'
import { activeShops, SHOPS } from '../business/store.ts'
import { type EventForm, type EventRow, TYPES, typeSlug } from '../rules/calendar/events.ts'
import { timeSlots } from '../rules/settings/prefs.ts'
import { WEEKDAYS } from '../rules/time/days.ts'
import { datePicker, timePicker } from '../ui/fields/date-time-fields.ts'
import { segmented } from '../ui/fields/segmented.ts'
import { field, switchRow } from '../ui/sheet/edit-sheet.ts'
import { customerBox } from './customer-box.ts'
import * as edits from './form-edits.ts'
import { tagFields } from './tag-fields.ts'

/** The form on the screen. Every entry changes the form's object and has it drawn again. */
export interface FormView {
  /**
   * Changed in place and shared by all parts of the form, so they must write to this object and
   * not to a copy.
   */
  form: EventForm
  disabled: boolean
  /** The event, when the person may not delete any: its series must not lose dates. */
  kept?: EventRow | undefined
  /** Draws the form again and moves to the element with the id, if one is given. */
  refresh(focusId?: string): void
}

/**
 * Read from the preferences at each call, so a change of the calendar's hours shows at the next
 * drawing.
 */
export const timeOptions = () => timeSlots(currentPrefs.cal.hours)

/**
 * The empty element 'ev-assign' must be drawn in every state of the form, since editor.ts mounts
 * the people picker in it once, right after opening.
 */
export function eventFields(view: FormView): TemplateResult {
  const { form, disabled } = view
  return html`
    ${segmented({
      id: 'ev-type',
      label: 'Type',
      className: 'ev-types',
      value: form.type,
      segments: TYPES.map((type) => ({ value: type, label: type, dot: `ev-dot ev-t-${typeSlug(type)}`, disabled })),
      onPick: applying(view, edits.setType),
    })}
    ${form.blocks ? html`<p class="fld-help">Customers can’t book online during this event, unless you turn that off below.</p>` : nothing}
    ${field({
      id: 'ev-title',
      label: 'Title',
      value: form.title,
      attrs: { maxlength: 120, autocomplete: 'off', disabled },
      onInput: storing(view, 'title'),
    })}
    ${tagFields(view)}
    <div class="stack-3">${whenFields(view)}</div>
    <div class="stack-3">${repeatFields(view)}</div>
    <div class="fld" role="group" aria-labelledby="ev-assign-label">
      <span class="fld-label" id="ev-assign-label">Assigned</span>
      <div id="ev-assign"></div>
    </div>
    ${form.type === 'Consultation' ? customerBox(view) : nothing}
    <div class="stack-3">${accessFields(view)}</div>
    ${field({
      id: 'ev-notes',
      label: 'Notes',
      optional: true,
      tag: 'textarea',
      value: form.notes,
      attrs: { disabled },
      onInput: storing(view, 'notes'),
    })}
  `
}

/**
 * Makes a handler that changes the form first and redraws second; the other way round the screen
 * would lag one entry behind.
 */
function applying<V>({ form, refresh }: FormView, change: (form: EventForm, value: V) => void) {
  return (value: V) => {
    change(form, value)
    refresh()
  }
}

/**
 * For values that stand alone. The key ties the type of the value to the field, so a text can't
 * end up in a yes-or-no value.
 */
function storing<K extends keyof EventForm>(view: FormView, key: K) {
  return applying(view, (form, value: EventForm[K]) => {
    form[key] = value
  })
}

/**
 * The same for the nested repeat object, which storing could only replace as a whole.
 */
function storingRepeat<K extends keyof EventForm['repeat']>(view: FormView, key: K) {
  return applying(view, ({ repeat }, value: EventForm['repeat'][K]) => {
    repeat[key] = value
  })
}

/**
 * Gives a picker its label and an empty place for an error, whose id is the control's id with
 * '-err', such as 'ev-date-err'.
 */
const labelled = (id: string, label: string, control: TemplateResult) => html`<div class="fld">
  <label for=${id}>${label}</label>
  ${control}
  <p class="fld-err" id="${id}-err" role="alert"></p>
</div>`

function whenFields(view: FormView): TemplateResult {
  const { form, disabled } = view
  const options = timeOptions()
  const date = (id: string, label: string, value: string, onPick: (day: string) => void) =>
    labelled(id, label, datePicker({ id, value, disabled, onPick }))
  // All-day events hide the time fields, but the switch leaves the times in the form, so they are
  // back when it is turned off.
  const time = (id: string, label: string, value: string, onPick: (time: string) => void) =>
    form.allDay
      ? nothing
      : labelled(id, label, timePicker({ id, value, disabled, choices: edits.timesWith(options, value), onPick }))
  // Wrapped because setStartTime also needs the time options, for which applying has no place.
  const setStart = applying(view, (_, label: string) => edits.setStartTime(form, label, options))
  return html`
    ${switchRow({
      id: 'ev-allday',
      label: 'All day',
      checked: form.allDay,
      disabled,
      onChange: storing(view, 'allDay'),
    })}
    <div class="es-grid2">
      ${date('ev-date', 'Start date', form.date, applying(view, edits.setStartDate))}
      ${time('ev-time', 'Start time', form.time, setStart)}
      ${date('ev-enddate', 'End date', form.endDate, storing(view, 'endDate'))}
      ${time('ev-endtime', 'End time', form.endTime, storing(view, 'endTime'))}
    </div>
    ${form.allDay ? nothing : html`<p class="fld-help">An event over several days covers the same hours each day.</p>`}
  `
}

function repeatFields(view: FormView): TemplateResult {
  const { disabled } = view
  const { freq, ends, until } = view.form.repeat
  // Set only for a stored repeating event whose dates the person may not delete; a new event has
  // no limits here.
  const kept = view.kept?.repeat_rule
  // With a kept rule 'Never' is locked, because ending the repeat would take the other dates away.
  // The remaining frequencies can still be picked.
  const frequency = segmented({
    id: 'ev-repeat',
    label: 'Repeat',
    value: freq,
    segments: [
      { value: 'none', label: 'Never', disabled: disabled || Boolean(kept) },
      { value: 'daily', label: 'Daily', disabled },
      { value: 'weekly', label: 'Weekly', disabled },
      { value: 'monthly', label: 'Monthly', disabled },
    ],
    onPick: applying(view, edits.setFrequency),
  })
  // A kept series without an end can't be given one, as that would cut off its later dates. One
  // that has an end may get another, and editor.ts refuses an earlier day.
  const end = segmented({
    id: 'ev-ends',
    label: 'Ends',
    value: ends,
    segments: [
      { value: 'never', label: 'Never', disabled },
      { value: 'on', label: 'On date', disabled: disabled || Boolean(kept && !kept.until) },
    ],
    onPick: storingRepeat(view, 'ends'),
  })
  // Built on every drawing but shown only for a repeat that ends on a date.
  const lastDay = datePicker({ id: 'ev-until', value: until, disabled, onPick: storingRepeat(view, 'until') })
  // The day of the month is cut from the date's text: '2026-01-31' gives 31, which is over 28 and
  // brings the hint about shorter months, while the 28th exists in each month and needs none.
  return html`
    <div class="fld"><span class="fld-label">Repeat</span>${frequency}</div>
    ${freq === 'weekly' ? weekdayButtons(view) : nothing}
    ${freq === 'monthly' && Number(view.form.date.slice(8)) > 28 ? html`<p class="fld-help">In shorter months on the last day.</p>` : nothing}
    ${freq === 'none' ? nothing : html`<div class="fld"><span class="fld-label">Ends</span>${end}</div>`}
    ${freq !== 'none' && ends === 'on' ? labelled('ev-until', 'End repeat on', lastDay) : nothing}
  `
}

/**
 * A button shows just the first letter, which several weekdays share, so the full name goes into
 * aria-label. The position in WEEKDAYS is the number that the form stores, so the order of that
 * list matters.
 */
function weekdayButtons(view: FormView): TemplateResult {
  const toggle = applying(view, edits.toggleWeekday)
  return html`<div class="fld">
    <span class="fld-label" id="ev-days-label">On</span>
    <div class="ev-days" id="ev-days" role="group" aria-labelledby="ev-days-label">
      ${WEEKDAYS.map(
        (name, weekday) => html`<button
          type="button"
          aria-label=${name}
          aria-pressed=${view.form.repeat.weekdays.includes(weekday)}
          ?disabled=${view.disabled}
          @click=${() => toggle(weekday)}
        >
          ${name[0]}
        </button>`,
      )}
    </div>
    <p class="fld-err" id="ev-days-err" role="alert"></p>
  </div>`
}

/**
 * The choice of a place is drawn only while the event blocks bookings. Active shops are offered;
 * the name of a stored one that is no longer active is looked up among all shops, so that it can
 * still be shown.
 */
function accessFields(view: FormView): TemplateResult {
  const { form, disabled } = view
  return html`
    ${switchRow({
      id: 'ev-private',
      label: 'Private',
      help: 'Only Owners, Managers and the people assigned can see it.',
      checked: form.isPrivate,
      disabled,
      onChange: storing(view, 'isPrivate'),
    })}
    ${switchRow({
      id: 'ev-blocks',
      label: 'Block online bookings',
      help: 'Customers can’t book online during this event.',
      checked: form.blocks,
      disabled,
      onChange: applying(view, edits.setBlocks),
    })}
    ${
      form.blocks
        ? field({
            id: 'ev-place',
            label: 'Only at',
            value: form.place,
            options: [
              ['', 'All places'],
              ['field', 'Field service'],
              ...activeShops().map(({ id, name }) => [id, name] as const),
            ],
            storedLabel: `${SHOPS.find(({ id }) => id === form.place)?.name ?? 'Another shop'} (inactive)`,
            attrs: { disabled },
            onInput: storing(view, 'place'),
          })
        : nothing
    }
  `
}
