import { html, nothing, type TemplateResult } from 'lit-html'
import { digits, fold } from '../../shared/rules/text.ts'
import { label as vehicleLabel } from '../../shared/rules/vehicle-info.ts'
import { field } from '../../shared/ui/edit-sheet.ts'
import { CUSTOMER_ROWS, type CustomerRow } from '../core/store.ts'
import type { FormView } from './event-fields.ts'

/** Whom a consultation is with, and about which vehicle. */

const MOST_SHOWN = 6
const FEWEST_DIGITS = 3

const nameOf = (customer?: CustomerRow) => customer?.full_name || customer?.business_name || 'Customer'

export function findCustomers(search: string, customers: Iterable<CustomerRow>): CustomerRow[] {
  const text = fold(search)
  if (!text) return []
  const number = digits(search)
  const inPhone = (customer: CustomerRow) => number.length >= FEWEST_DIGITS && digits(customer.phone).includes(number)
  return [...customers]
    .filter(
      (customer) => [nameOf(customer), customer.email].some((part) => fold(part).includes(text)) || inPhone(customer),
    )
    .sort((a, b) => nameOf(a).localeCompare(nameOf(b)))
    .slice(0, MOST_SHOWN)
}

export function customerBox(view: FormView): TemplateResult {
  return html`<div id="ev-cust-box" class="ev-group">
    ${view.form.customerId ? chosenCustomer(view) : view.disabled ? nobody : customerSearch(view)}
  </div>`
}

const nobody = html`<div class="fld"><span class="fld-label">Customer</span>No customer</div>`

function customerSearch({ form, refresh }: FormView): TemplateResult {
  const choose = (customer: CustomerRow) => {
    form.customerId = customer.id
    form.vehicleId = null
    form.custQuery = ''
    refresh('ev-vehicle')
  }
  const found = findCustomers(form.custQuery, CUSTOMER_ROWS.values())
  return html`
    ${field({
      id: 'ev-cust',
      label: 'Customer',
      optional: true,
      value: form.custQuery,
      attrs: { placeholder: 'Search name, phone or email', autocomplete: 'off' },
      onInput: (text) => {
        form.custQuery = text
        refresh()
      },
    })}
    ${
      form.custQuery.trim()
        ? html`<div class="lists-grid">
          ${found.map(
            (customer) => html`<button type="button" class="row" @click=${() => choose(customer)}>
              <span class="row-main">
                <span class="row-title">${nameOf(customer)}</span>
                <span class="row-sub">${[customer.phone, vehicleCount(customer)].filter(Boolean).join(' · ')}</span>
              </span>
            </button>`,
          )}
          ${found.length ? nothing : html`<p class="ev-no-match" role="status">No customers match.</p>`}
        </div>`
        : nothing
    }
  `
}

function vehicleCount({ vehicles }: CustomerRow): string {
  if (!vehicles.length) return ''
  return vehicles.length === 1 ? '1 vehicle' : `${vehicles.length} vehicles`
}

function chosenCustomer({ form, disabled, refresh }: FormView): TemplateResult {
  const customer = CUSTOMER_ROWS.get(form.customerId ?? '')
  const vehicles = customer?.vehicles ?? []
  const change = () => {
    form.customerId = null
    form.vehicleId = null
    refresh('ev-cust')
  }
  return html`
    <div class="fld">
      <span class="fld-label">Customer</span>
      <div class="ev-customer">
        <span class="row-main">
          <span class="row-title">${nameOf(customer)}</span>
          <span class="row-sub">${customer?.phone}</span>
        </span>
        ${disabled ? nothing : html`<button type="button" class="btn btn-text" @click=${change}>Change</button>`}
      </div>
    </div>
    ${field({
      id: 'ev-vehicle',
      label: 'Vehicle',
      optional: true,
      value: form.vehicleId,
      options: [
        ['', vehicles.length ? 'No vehicle' : 'No vehicles on file'],
        ...vehicles.map((vehicle) => [vehicle.id, vehicleLabel(vehicle)] as const),
      ],
      attrs: { disabled },
      onInput: (id) => {
        form.vehicleId = id || null
        refresh()
      },
    })}
  `
}
