import './date-time-fields.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { dateLabel } from '../../rules/jobs/schedule.ts'
import { type Day, typedDay } from '../../rules/time/days.ts'
import { icon } from '../page/icons.ts'
import { faultOf, setFieldError, tellFault } from '../sheet/edit-sheet/errors.ts'
import { asDropdown } from './dropdown.ts'

/**
 * Dates and times of schedules. People see a readable text; the platform's own control lies invisible over it, so that a
 * tap opens the picker they know from their device. Draw the form again after a time was picked, and after a refused pick.
 */

interface PickerOptions {
  id: string
  /** What people hear; left out where a `<label for>` names the picker. */
  name?: string
  value: string | null | undefined
  disabled?: boolean
  invalid?: boolean
  describedBy?: string
}

export interface DatePickerOptions extends PickerOptions {
  /** Gets a whole day or, when the field was emptied, an empty text; never a half-typed date. */
  onPick?: (day: Day) => void
}

/** What people do in a date field, between two drawings of it. */
interface Entry {
  /** The day that the field shows. */
  day: Day
  /** The browser reports a change with every key, and none of them is the date that is meant. */
  isTyping: boolean
  isWrong: boolean
}

const entries = new WeakMap<HTMLInputElement, Entry>()

export function datePicker({ value, onPick, ...options }: DatePickerOptions): TemplateResult {
  const given = value ?? ''
  const input = ({ currentTarget }: Event) => currentTarget as HTMLInputElement
  const onInput = (event: Event) => {
    const entry = entries.get(input(event))!
    if (entry.isWrong) setFieldError(input(event), '')
    entry.isWrong = false
    if (!entry.isTyping) take(input(event), onPick)
  }
  const onClick = (event: Event) => {
    if (entries.get(input(event))!.isTyping) take(input(event), onPick)
    openPicker(event)
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter') take(input(event), onPick)
    if (!/^(\d|Arrow\w+|Backspace|Delete)$/.test(event.key)) return
    entries.get(input(event))!.isTyping = true
    input(event).classList.add('dt-typing')
  }
  return html`<span class="dt ${given ? '' : 'dt-empty'}">
    ${icon('cal')}<span class="cut dt-text" aria-hidden="true" .textContent=${live(dateLabel(given))}></span>
    <input
      type="date"
      max="9999-12-31"
      id=${options.id}
      aria-label=${options.name ?? nothing}
      aria-describedby=${options.describedBy ?? nothing}
      aria-invalid=${options.invalid ? 'true' : nothing}
      ${ref((field) => field && follow(field as HTMLInputElement, given))}
      ?disabled=${options.disabled}
      @click=${onClick}
      @keydown=${onKey}
      @input=${onInput}
      @blur=${(event: Event) => take(input(event), onPick)}
    />
  </span>`
}

/** A redraw must not take back what is being typed, nor what waits to be put right; another day ends both. */
function follow(input: HTMLInputElement, given: Day): void {
  const entry = entries.get(input)
  const isKept = entry && (entry.isTyping || entry.isWrong)
  if (isKept && (given === entry.day || input === document.activeElement)) return
  show(input, given)
}

function show(input: HTMLInputElement, day: Day): void {
  if (entries.get(input)?.isWrong) setFieldError(input, '')
  entries.set(input, { day, isTyping: false, isWrong: false })
  input.classList.remove('dt-typing')
  input.setCustomValidity('')
  input.value = day
}

/** Takes what stands in the field now that nobody goes on typing. What is no date stays there and says so. */
function take(input: HTMLInputElement, onPick: DatePickerOptions['onPick']): void {
  const entry = entries.get(input)!
  // Whatever is stored may stay.
  if (input.value === entry.day && !input.validity.badInput) return show(input, entry.day)
  const typed = typedDay(input.value)
  input.setCustomValidity(typed === null ? 'Use a year from 2000 to 2100.' : '')
  entry.isTyping = false
  if (typed === null || faultOf(input)) {
    entry.isWrong = true
    return tellFault(input)
  }
  show(input, typed)
  if (typed === entry.day) return
  input.previousElementSibling!.textContent = dateLabel(typed)
  input.parentElement!.classList.toggle('dt-empty', !typed)
  onPick?.(typed)
}

/** For whoever closes a form by a key: what is being typed in it counts as typed. */
export function endTyping(form: Element): void {
  for (const input of form.querySelectorAll('.dt-typing')) input.dispatchEvent(new Event('blur'))
}

/** For buttons that clear a form: half a date is nothing that its state knows of. */
export function dropTyping(form: Element): void {
  for (const input of form.querySelectorAll<HTMLInputElement>('input[type="date"]')) {
    const entry = entries.get(input)
    if (entry) show(input, entry.day)
  }
}

export interface TimePickerOptions extends PickerOptions {
  /** Clock labels ("9:30 AM"); the value must be among them. */
  choices: readonly string[]
  /** Shown while no time is chosen. */
  placeholder?: string
  /** The entry that stands for no time; left out where a time is needed. */
  emptyChoice?: string
  fmtTime?: (label: string) => string
  onPick?: (time: string) => void
}

const asStored = (label: string) => label

export function timePicker(options: TimePickerOptions): TemplateResult {
  const { choices, placeholder = 'Time', emptyChoice, fmtTime = asStored, onPick } = options
  const value = options.value ?? ''
  const entries = choices.map((time) => [time, fmtTime(time)] as const)
  return html`<span class="dt ${value ? '' : 'dt-empty'}">
    ${icon('clock')}<span class="cut dt-text" aria-hidden="true">${value ? fmtTime(value) : placeholder}</span>
    <select
      id=${options.id}
      aria-label=${options.name ?? nothing}
      aria-describedby=${options.describedBy ?? nothing}
      aria-invalid=${options.invalid ? 'true' : nothing}
      ?disabled=${options.disabled}
      @change=${(event: Event) => onPick?.((event.currentTarget as HTMLSelectElement).value)}
      ${asDropdown()}
    >
      ${(emptyChoice === undefined ? entries : [['', emptyChoice] as const, ...entries]).map(
        ([time, text]) => html`<option value=${time} .selected=${live(time === value)}>${text}</option>`,
      )}
    </select>
  </span>`
}

/**
 * Safari writes the present time into an empty field, as an example, and people take it for what is stored. For native
 * fields in templates: `<input type="time" ${hidesExample()} />`, after the value.
 */
export const hidesExample = () =>
  ref((element) => {
    const field = element as HTMLInputElement | undefined
    if (!field) return
    field.onblur = () => hideExample(field)
    hideExample(field)
  })

/** To be called after code changed the value. */
export function hideExample(field: HTMLInputElement): void {
  field.classList.toggle('dt-unset', !field.value && !field.validity.badInput)
}

function openPicker(event: Event): void {
  try {
    ;(event.currentTarget as HTMLInputElement).showPicker()
  } catch {
    // Not every browser opens it from here; the field itself works all the same.
  }
}
