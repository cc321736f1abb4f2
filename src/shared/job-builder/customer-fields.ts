/*
 * Draws the customer and vehicle part of the new job form in one of three states: typing a new
 * customer, showing a chosen one, or searching. The form object decides which, and the vehicle
 * fields follow only in the first two. Handlers are built with apply from a function that changes
 * the form, some with the id of a field that belongs to the state they lead to.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chosenCustomer, customerSearch } from '../business/customer-search.ts'
import { canDo } from '../business/person.ts'
import { VEHICLE_TYPES } from '../business/store.ts'
import { label as vehicleLabel } from '../rules/vehicle-info.ts'
import { field } from '../ui/edit-sheet.ts'
import { icon } from '../ui/icons.ts'
import type { FormView } from './new-job.ts'
import {
  chooseCustomer,
  clearCustomer,
  customerOf,
  NEW_VEHICLE,
  type NewCustomer,
  startCustomer,
} from './new-job-form.ts'

/** Whom the job is for, and the vehicle. */
export function customerFields(view: FormView): TemplateResult {
  const { form, apply } = view
  const { newCustomer } = form
  // Checked before customerId, so a customer being typed wins over a chosen one.
  if (newCustomer) return html`${newCustomerFields(view, newCustomer)} ${vehicleFields(view)}`
  if (form.customerId) {
    // The search field has this id again once the customer is cleared.
    const change = apply(() => clearCustomer(form), 'nj-customer')
    return html`${chosenCustomer(customerOf(form), change)} ${vehicleFields(view)}`
  }
  // Neither typed nor chosen: only the search shows, with the button for a new customer if the
  // person may create one.
  return html`
    ${customerSearch({
      id: 'nj-customer',
      query: form.search,
      onQuery: apply((text) => {
        form.search = text
      }),
      onChoose: apply((customer) => chooseCustomer(form, customer), 'nj-vehicle'),
    })}
    ${
      canDo('customers', 'create')
        ? html`<button type="button" class="btn btn-text nj-add" @click=${apply(() => startCustomer(form), 'nj-name')}>
            ${icon('plus', 'sm')} New customer
          </button>`
        : nothing
    }
  `
}

function newCustomerFields({ form, apply }: FormView, customer: NewCustomer): TemplateResult {
  // Gives the three text fields what they share. For 'phone' that is the id nj-phone, the current
  // phone and a handler that writes customer.phone.
  const entry = (key: 'name' | 'phone' | 'email') => ({
    id: `nj-${key}`,
    value: customer[key],
    onInput: apply((text: string) => {
      // Writes into the form's own newCustomer object, so the text is still there when the fields
      // are drawn again.
      customer[key] = text
    }),
  })
  return html`
    <div class="nj-head">
      <h3 class="card-title">New customer</h3>
      <button type="button" class="btn btn-text" @click=${apply(() => clearCustomer(form), 'nj-customer')}>
        Choose existing
      </button>
    </div>
    ${field({ ...entry('name'), label: 'Name', attrs: { maxlength: 120, autocomplete: 'off', autocapitalize: 'words' } })}
    <div class="es-grid2 nj-pair">
      ${field({ ...entry('phone'), label: 'Phone', type: 'tel', attrs: { maxlength: 30, autocomplete: 'off' } })}
      ${field({ ...entry('email'), label: 'Email', type: 'email', attrs: { maxlength: 200, autocomplete: 'off' } })}
    </div>
  `
}

/**
 * Offers the customer's vehicles on file, none, or another one to type in. Name and type of a
 * typed vehicle are kept in newVehicle, apart from the choice itself in vehicleId.
 */
function vehicleFields({ form, apply }: FormView): TemplateResult {
  const { newVehicle } = form
  // Empty when customerOf finds no customer, in which case there is no list to choose from.
  const onFile = customerOf(form)?.vehicles ?? []
  // NEW_VEHICLE stands in vehicleId in place of a real id, so code that reads vehicleId has to
  // tell the two apart. Without vehicles on file the select isn't drawn, and the entry fields show
  // only if vehicleId already holds this value.
  const typed = form.vehicleId === NEW_VEHICLE
  const choice = field({
    id: 'nj-vehicle',
    label: 'Vehicle',
    value: form.vehicleId,
    options: [
      ['', 'No vehicle'],
      ...onFile.map((vehicle) => {
        // Label and type joined by a dot; an empty one is left out.
        const about = [vehicleLabel(vehicle), vehicle.vehicle_type].filter(Boolean).join(' · ')
        return [vehicle.id, about] as const
      }),
      [NEW_VEHICLE, 'Another vehicle…'],
    ],
    onInput: apply((id) => {
      form.vehicleId = id
    }),
  })
  // The name field is called "Make and model" below a select already labelled "Vehicle", and takes
  // over that label when it stands alone.
  return html`
    ${onFile.length ? choice : nothing}
    ${
      typed
        ? html`<div class="es-grid2 nj-pair">
            ${field({
              id: 'nj-vehicle-name',
              label: onFile.length ? 'Make and model' : 'Vehicle',
              value: newVehicle.name,
              attrs: { placeholder: '2021 Honda Civic', maxlength: 120, autocomplete: 'off', autocapitalize: 'words' },
              onInput: apply((name) => {
                newVehicle.name = name
              }),
            })}
            ${field({
              id: 'nj-vehicle-type',
              label: 'Type',
              value: newVehicle.type,
              options: [['', 'Choose a type'], ...VEHICLE_TYPES.map((type) => [type, type] as const)],
              onInput: apply((type) => {
                newVehicle.type = type
              }),
            })}
          </div>`
        : nothing
    }
  `
}
