/*
 * Draws the customer part of the job builder: a row to select somebody, or the chosen customer
 * with a button to change it. Everything is read from the builder's shared state, and the handlers
 * write to that same state. Where a change affects other parts of the card, refresh follows the
 * write. Business customers get contacts and the fleet discount as well.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { customerName } from '../business/customers.ts'
import type { CustomerRecord } from '../business/records/customer.ts'
import { avatar } from '../ui/lists/avatar.ts'
import { row, rows } from '../ui/lists/row.ts'
import { icon } from '../ui/page/icons.ts'
import { contactField, fleetSwitch } from './company-fields.ts'
import { peopleField } from './people-field.ts'
import { pickCustomer } from './pick-customer.ts'
import type { BuilderView } from './sheet.ts'
import { agreedDiscountOf, chooseCustomer, contactOf, customerOf } from './state.ts'

/** Whom the job is for, and whom to talk to there. */
export function customerCard(view: BuilderView): TemplateResult {
  const { state, refresh } = view
  const customer = customerOf(state)
  // Serves both the first choice and a later change. Closing the picker without an id leaves the
  // state as it was.
  const choose = async () => {
    const id = await pickCustomer({ backToList: true })
    if (!id) return
    chooseCustomer(state, id)
    // Leads on to the next thing to fill in: the vehicles if none is chosen yet, otherwise the
    // services.
    refresh(state.vehicles.length ? 'jb-add-service' : 'jb-vehicles')
  }
  // This row and the change button below carry the same id, so jb-customer can be found in either
  // state.
  if (!customer) {
    return html`<div class="fld">
      ${rows(row({ id: 'jb-customer', lead: 'user', title: 'Select a customer', onOpen: choose }))}
      <p class="fld-err" role="alert"></p>
    </div>`
  }
  return html`${rows(
    customerRow(
      customer,
      html`<button type="button" id="jb-customer" class="btn btn-icon" aria-label="Change customer" @click=${choose}>
        ${icon('edit')}
      </button>`,
    ),
  )}
  ${customer.customer_type === 'business' ? companyFields(view, customer) : nothing}`
}

/**
 * Phone and email are joined by a dot, and a missing one leaves no stray dot behind.
 */
export function customerRow(customer: CustomerRecord, actions?: TemplateResult): TemplateResult {
  const name = customerName(customer)
  const sub = [customer.phone, customer.email].filter(Boolean).join(' · ')
  return row({ lead: avatar({ name }), title: name, sub, actions })
}

/**
 * A new contact is taken out of notifyIds, because the second field no longer lists that person
 * and the entry could not be unticked there. The second field appears only from two contacts on,
 * as one alone leaves nobody else to send to. It is keyed by the contact, so another contact makes
 * lit build it anew instead of reusing the old elements.
 */
function companyFields({ state, refresh }: BuilderView, { contacts }: CustomerRecord): TemplateResult {
  const contact = contactOf(state)
  return html`
    ${contactField('jb', contacts, contact?.id, (id) => {
      state.contactId = id
      state.notifyIds = state.notifyIds.filter((other) => other !== id)
      refresh()
    })}
    ${
      contacts.length > 1
        ? keyed(
            contact?.id,
            peopleField({
              idp: 'jb-notify',
              label: 'Also send to',
              people: contacts.filter(({ id }) => id !== contact?.id),
              selected: state.notifyIds,
              emptyLabel: 'Nobody else',
              moreLabel: 'Add another contact',
              onChange: (ids) => {
                state.notifyIds = ids
              },
            }),
          )
        : nothing
    }
    ${fleetSwitch('jb', agreedDiscountOf(state), state.fleetOn, (on) => {
      state.fleetOn = on
    })}
  `
}
