/*
 * Connects the internal notes field of the profile to one `TypedNotes` object that lives as long
 * as the module. Typing hands the text to `notes` under the customer's id, blur calls its `flush`,
 * and its state is printed below the field.
 */
import { html, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { changeCustomer, customerName, mayEditCustomer } from '../../../shared/business/customers.ts'
import { findCustomer } from '../../../shared/business/store.ts'
import { TypedNotes } from '../../../shared/business/typed-notes.ts'
import { type Profile, shown } from './state.ts'

export const notes = new TypedNotes({
  table: 'customers',
  // Emptied notes are stored as null, not as an empty string.
  save: (id, text) => changeCustomer(id, { notes: text || null }),
  nameOf: (id) => customerName(findCustomer(id)),
  // Reads the shared `shown` at the time of the call, so the answer turns false once the profile
  // closes or moves to another customer.
  isShown: (id) => id === shown.customerId,
})

/** What the team should know; customers never see it. */
export function notesSection({ customer }: Profile): TemplateResult {
  const { id } = customer
  return html`<div class="fld pf-notes">
    <label for="profile-notes-input">Internal notes</label>
    <textarea
      id="profile-notes-input"
      placeholder="Add internal notes about this customer..."
      ?readonly=${!mayEditCustomer(id)}
      .value=${live(notes.textOf(id, customer.notes ?? ''))}
      @input=${(event: Event) => notes.type(id, (event.target as HTMLTextAreaElement).value, customer.notes ?? '')}
      @blur=${notes.flush}
    ></textarea>
    <p id="pf-notes-saved" class="fld-help" role="status">${notes.stateOf(id)}</p>
  </div>`
}
