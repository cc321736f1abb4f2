/*
 * Lets a form pick a customer: a search field with its matches below, and a block that shows the
 * one chosen. Nothing is kept here. Typed text goes out through `onQuery` and comes back as
 * `query` when the caller renders again, and a pick by mouse or by Enter ends in the same
 * `onChoose`. While part of the customers is still loading, the search neither says that nobody
 * matches nor lets Enter choose.
 */
import { unseen } from './unseen.ts'
import './customer-search.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { formatPhoneUS } from '../rules/values/phone.ts'
import { counted } from '../rules/values/text.ts'
import { firstByEnter } from '../ui/fields/search-field.ts'
import { announceNothingFound } from '../ui/layers/announce.ts'
import { avatar } from '../ui/lists/avatar.ts'
import { row, rows } from '../ui/lists/row.ts'
import { stepped } from '../ui/lists/stepped.ts'
import { field } from '../ui/sheet/edit-sheet.ts'
import { customerName, findCustomers } from './customers.ts'
import { isPartMissing, missingNotice } from './part-missing.ts'
import type { CustomerRecord } from './records/customer.ts'

/** Choosing one of the business's customers inside a form. */

export interface CustomerSearchOptions {
  id: string
  label?: string
  /**
   * The matches are worked out from this value, so a caller that does not store what `onQuery`
   * hands it sees no results.
   */
  query: string
  optional?: boolean
  onQuery: (query: string) => void
  onChoose: (customer: CustomerRecord) => void
}

/**
 * A query of spaces alone lists nobody; without that check `findCustomers` would answer an empty
 * search with the first customers by name.
 */
export function customerSearch({
  id,
  label = 'Customer',
  query,
  optional,
  onQuery,
  onChoose,
}: CustomerSearchOptions): TemplateResult {
  // Key presses bubble up from the input, so the wrapper can listen for Enter without the field
  // knowing of it.
  return html`<div class="cs-search" @keydown=${takeFirst(onChoose)}>
    ${field({
      id,
      label,
      optional,
      value: query,
      attrs: { placeholder: 'Search name, phone or email', autocomplete: 'off' },
      onInput: onQuery,
    })}
    ${query.trim() ? html`${customerRows(findCustomers(query), onChoose)} ${missingNotice('customers')}` : nothing}
  </div>`
}

/** For `@keydown` around a search for customers. */
export const takeFirst = (onChoose: CustomerSearchOptions['onChoose']) =>
  firstByEnter({
    things: 'customers',
    // Others of that name may still be on their way.
    find: (query) => (isPartMissing() ? [] : findCustomers(query, Number.POSITIVE_INFINITY)),
    // Tells apart customers of the same name by their phone number; without a number the name
    // stands alone, with no comma left over.
    nameOf: (customer) => [customerName(customer), formatPhoneUS(customer.phone)].filter(Boolean).join(', '),
    onChoose,
  })

/** What a search for customers found. */
export function customerRows(
  found: readonly CustomerRecord[],
  onChoose: CustomerSearchOptions['onChoose'],
  hint = '',
): TemplateResult | typeof nothing {
  // An empty result has two meanings: nothing matches, or the rest has not arrived. Just the first
  // may be told to the person.
  if (!found.length) {
    // The customer may be among those who are on their way.
    if (isPartMissing()) return nothing
    // `hint` appears only if `unseen` has nothing to say.
    return rows(
      html`<p class="cs-no-match" ${ref(announceNothingFound)}>No customers match. ${unseen('customers') || hint}</p>`,
    )
  }
  // Rows keep the order of `found`, and an empty phone or vehicle count drops out together with
  // its dot.
  const entries = found.map((customer) =>
    row({
      lead: avatar({ name: customerName(customer) }),
      title: customerName(customer),
      sub: [customer.phone, vehicleCount(customer)].filter(Boolean).join(' · '),
      onPick: () => onChoose(customer),
    }),
  )
  return html`<div ${stepped(`${counted(found.length, 'customer')} found`)}>${rows(entries)}</div>`
}

/**
 * Zero vehicles give an empty string, which the row's `filter(Boolean)` removes.
 */
const vehicleCount = ({ vehicles }: CustomerRecord) => (vehicles.length ? counted(vehicles.length, 'vehicle') : '')

/** Whom the form is about; without `onChange` it stays that customer. */
export function chosenCustomer(
  customer: Pick<CustomerRecord, 'full_name' | 'business_name' | 'phone'> | undefined,
  onChange?: () => void,
): TemplateResult {
  // Without a customer the title falls back to 'Customer' and the line for the phone stays empty.
  return html`<div class="fld">
    <span class="fld-label">Customer</span>
    <div class="cs-chosen">
      <span class="row-main">
        <span class="row-title">${customerName(customer)}</span>
        <span class="row-sub">${customer?.phone}</span>
      </span>
      ${
        onChange
          ? html`<button type="button" class="btn btn-text" aria-label="Change customer" @click=${onChange}>Change</button>`
          : nothing
      }
    </div>
  </div>`
}
