/*
 * Draws the customer part of the event form in one of three states: the chosen customer with a
 * list of vehicles, a plain line where nothing may be changed, or a search. Choosing or removing a
 * customer writes to the shared form and redraws it, which swaps one state for the other.
 */
import { html, type TemplateResult } from 'lit-html'
import { chosenCustomer, customerSearch } from '../business/customer-search.ts'
import { findCustomer } from '../business/store.ts'
import { vehicleNamer } from '../rules/vehicles/told-apart.ts'
import { field } from '../ui/sheet/edit-sheet.ts'
import type { FormView } from './form-view.ts'

/** Whom a consultation is with, and about which vehicle. */
export function customerBox(view: FormView): TemplateResult {
  return html`<div id="ev-cust-box" class="stack-3">
    ${view.form.customerId ? customerAndVehicle(view) : view.disabled ? nobody : search(view)}
  </div>`
}

const nobody = html`<div class="fld"><span class="fld-label">Customer</span>No customer</div>`

function search({ form, refresh }: FormView): TemplateResult {
  return customerSearch({
    id: 'ev-cust',
    query: form.custQuery,
    optional: true,
    onQuery: (text) => {
      form.custQuery = text
      refresh()
    },
    // A vehicle belongs to one customer, so the former choice is cleared. The vehicle field exists
    // only once the form is redrawn with a customer, which is why refresh draws first and moves
    // the focus afterwards.
    onChoose: (customer) => {
      form.customerId = customer.id
      form.vehicleId = null
      form.custQuery = ''
      refresh('ev-vehicle')
    },
  })
}

function customerAndVehicle({ form, disabled, refresh }: FormView): TemplateResult {
  // An id that finds no customer leaves the vehicle list empty instead of failing.
  const customer = findCustomer(form.customerId)
  const vehicles = customer?.vehicles ?? []
  const nameOf = vehicleNamer(vehicles)
  // Clears the vehicle along with its customer and returns the focus to the search, which takes
  // the place of this part.
  const change = () => {
    form.customerId = null
    form.vehicleId = null
    refresh('ev-cust')
  }
  return html`
    ${chosenCustomer(customer, disabled ? undefined : change)}
    ${field({
      id: 'ev-vehicle',
      label: 'Vehicle',
      optional: true,
      value: form.vehicleId,
      options: [
        ['', vehicles.length ? 'No vehicle' : 'No vehicles on file'],
        ...vehicles.map((vehicle) => [vehicle.id, nameOf(vehicle)] as const),
      ],
      storedLabel: 'A vehicle that is not on file',
      attrs: { disabled },
      onInput: (id) => {
        form.vehicleId = id || null
        refresh()
      },
    })}
  `
}
