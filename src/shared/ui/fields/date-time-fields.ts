import './date-time-fields.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { dateLabel, isChosenDay } from '../../rules/jobs/schedule.ts'
import type { Day } from '../../rules/time/days.ts'
import { icon } from '../page/icons.ts'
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

export function datePicker({ value, onPick, ...options }: DatePickerOptions): TemplateResult {
  let day = value ?? ''
  const take = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    const typed = input.value
    if (typed === day || (typed && !isChosenDay(typed))) return
    day = typed
    input.previousElementSibling!.textContent = dateLabel(day)
    input.parentElement!.classList.toggle('dt-empty', !day)
    onPick?.(typed)
  }
  /** A redraw must not take back what is typed halfway: the next digit would begin another year. */
  const show = (input: HTMLInputElement) => {
    if (input.value !== day && !input.classList.contains('dt-typing')) input.value = day
  }
  const leave = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    input.classList.remove('dt-typing')
    // What was typed halfway, or not accepted, must not stay below the text.
    show(input)
  }
  return html`<span class="dt ${day ? '' : 'dt-empty'}">
    ${icon('cal')}<span class="cut dt-text" aria-hidden="true" .textContent=${live(dateLabel(day))}></span>
    <input
      type="date"
      id=${options.id}
      aria-label=${options.name ?? nothing}
      aria-describedby=${options.describedBy ?? nothing}
      aria-invalid=${options.invalid ? 'true' : nothing}
      ${ref((input) => input && show(input as HTMLInputElement))}
      ?disabled=${options.disabled}
      @click=${openPicker}
      @keydown=${showTyping}
      @input=${take}
      @blur=${leave}
    />
  </span>`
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

function showTyping(event: KeyboardEvent): void {
  if (/^(\d|Arrow\w+|Backspace|Delete)$/.test(event.key)) {
    ;(event.currentTarget as Element).classList.add('dt-typing')
  }
}
