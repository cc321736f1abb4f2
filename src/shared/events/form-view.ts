import type { EventForm, EventRow } from '../rules/calendar/events.ts'

/** The form of an event on the screen. Every entry changes the form's object and has it drawn again. */
export interface FormView {
  form: EventForm
  disabled: boolean
  /** The event, when the person may not delete any: its series must not lose dates. */
  kept?: EventRow | undefined
  /** Draws the form again and moves to the element with the id, if one is given. */
  refresh(focusId?: string): void
}
