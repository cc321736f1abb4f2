/*
 * Asks for a new customer on a sheet that starts from the search text, and answers with an id once
 * the sheet closes. Typing changes one form object and redraws, which also looks for a customer
 * with the same phone or mail. The person can take that customer instead, save a new one, or
 * leave; chosen holds the outcome until onClose hands it over.
 */
import { newId } from '../rules/values/new-id.ts'
import './job-builder.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { addCustomer, customerName } from '../business/customers.ts'
import { once } from '../business/once.ts'
import { initAddressAutocomplete } from '../platform/address-completion.ts'
import { failureText } from '../platform/rows.ts'
import { segmented } from '../ui/fields/segmented.ts'
import { noticeBar } from '../ui/layers/notice.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import {
  customerColumns,
  customerProblems,
  duplicateOf,
  type NewCustomerForm,
  startCustomer,
} from './new-customer-form.ts'

/** Makes a customer out of what was searched for; answers with their id, or null when the person leaves. */
export function newCustomer(search: string): Promise<string | null> {
  // Made once per sheet and not per try, so a repeated save carries the same id.
  const id = newId()
  const form = startCustomer(search)
  return new Promise((resolve) => {
    let chosen: string | null = null
    // Taking an existing customer closes the sheet without saving. chosen has to be set first,
    // since closing reads it.
    const take = (customerId: string) => {
      chosen = customerId
      sheet.close('picked')
    }
    const sheet = TovrenaEditSheet.open({
      title: 'New customer',
      saveLabel: 'Save customer',
      body: () => fields(form, () => sheet.redraw(), take),
      validate: () => customerProblems(form),
      initialFocus: search.trim() ? undefined : '#jb-nc-first',
      onSave: async () => {
        // Built anew on each try, so corrections made after a failure go along.
        const columns = customerColumns(form)
        try {
          const customer = await once(['customer', columns], (id) => addCustomer({ ...columns, id }), id)
          // Takes the id of the customer that came back, not the one made above.
          chosen = customer.id
        } catch (error) {
          throw new Error(failureText("Couldn't save the customer:", error))
        }
      },
      // Stays open while a save is under way. Otherwise leaving would answer null although the
      // customer may still be stored.
      beforeClose: () => !sheet.isBusy,
      onClose: () => resolve(chosen),
    })
    // Needs the address input in place, so it comes after the sheet is opened.
    void initAddressAutocomplete(sheet.body.querySelector<HTMLInputElement>('#jb-nc-address')!)
  })
}

function fields(form: NewCustomerForm, redraw: () => void, take: (customerId: string) => void): TemplateResult {
  // The key names both the form's property and the control's id, which has to match the ids in
  // customerProblems. Attributes given by the caller come last and win: the phone allows 30
  // characters instead of 200.
  const entry = (key: Exclude<keyof NewCustomerForm, 'type'>, label: string, attrs = {}, type = 'text') =>
    TovrenaEditSheet.field({
      id: `jb-nc-${key}`,
      label,
      type,
      value: form[key],
      attrs: { autocomplete: 'off', maxlength: 200, ...attrs },
      onInput: (text) => {
        form[key] = text
        redraw()
      },
    })
  // Switching to a person hides the business name but keeps it in the form, so switching back
  // restores it. customerColumns leaves it out for a person.
  const isBusiness = form.type === 'business'
  const words = { autocapitalize: 'words' }
  return html`
    ${segmented({
      label: 'Kind of customer',
      value: form.type,
      segments: [
        { value: 'person', label: 'Person' },
        { value: 'business', label: 'Business' },
      ],
      onPick: (type) => {
        form.type = type
        redraw()
      },
    })}
    ${isBusiness ? entry('business', 'Business name', words) : nothing}
    <div class="es-grid2">${entry('first', 'First name', words)} ${entry('last', 'Last name', words)}</div>
    ${entry('phone', 'Phone', { maxlength: 30 }, 'tel')} ${entry('email', 'Email', {}, 'email')}
    ${duplicate(form, take)}
    ${entry('address', 'Address', { placeholder: 'Street, city, state, ZIP', maxlength: 300 })}
  `
}

function duplicate(form: NewCustomerForm, take: (customerId: string) => void): TemplateResult {
  const found = duplicateOf(form)
  const name = customerName(found?.customer)
  const notice = found
    ? noticeBar({
        tone: 'warn',
        text: html`That ${found.by} belongs to <b>${name}</b>.`,
        action: { label: `Use ${name} instead`, onPress: () => take(found.customer.id) },
      })
    : nothing
  // The status element is there even without a notice, so that screen readers can announce the
  // text when it appears in it.
  return html`<div role="status">${notice}</div>`
}
