/*
 * Opens a sheet that searches the customers while the person types, and resolves with the id of
 * the one chosen or made. Picking from the list and adding both end in `take`, which stores the id
 * before it closes the sheet. `onClose` is the one place that resolves the promise, so leaving
 * without a choice gives null. While the sheet is open, changes in the store redraw it.
 */
import './job-builder.css'
import { html, nothing } from 'lit-html'
import { customerRows, takeFirst } from '../business/customer-search.ts'
import { findCustomers } from '../business/customers.ts'
import { missingNotice } from '../business/part-missing.ts'
import { canDo } from '../business/person.ts'
import type { CustomerRecord } from '../business/records/customer.ts'
import { onChange } from '../business/store.ts'
import { searchField } from '../ui/fields/search-field.ts'
import { icon } from '../ui/page/icons.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import { newCustomer } from './new-customer.ts'

const MOST_SHOWN = 200

/** Lets the person choose or make a customer; null when they leave without one. */
export function pickCustomer({ backToList = false } = {}): Promise<string | null> {
  return new Promise((resolve) => {
    let query = ''
    let chosen: string | null = null
    const take = (id: string | null) => {
      chosen = id
      sheet.close('picked')
    }
    const make = async () => {
      const id = await newCustomer(query)
      // When no customer was made, `backToList` keeps this sheet open with its search; without it
      // the picker closes too and gives null.
      if (id || !backToList) take(id)
    }
    const search = (text: string) => {
      query = text
      sheet.redraw()
    }
    const mayAdd = canDo('customers', 'create')
    const choose = ({ id }: CustomerRecord) => take(id)
    const sheet = TovrenaEditSheet.open({
      title: 'Select a customer',
      className: 'jb-pick',
      // A typed search is nothing to lose, so it doesn't count as a change.
      isDirty: () => false,
      initialFocus: '#jb-search',
      body: () => html`
        <div class="jb-search" @keydown=${takeFirst(choose)}>
          ${searchField({
            id: 'jb-search',
            label: 'Search customers',
            placeholder: 'Search name, phone or email',
            value: query,
            onInput: search,
          })}
          ${
            mayAdd
              ? html`<button type="button" class="btn btn-text" aria-label="Add customer" @click=${make}>
                  ${icon('plus', 'sm')} Add
                </button>`
              : nothing
          }
        </div>
        ${missingNotice('customers')} ${customerRows(findCustomers(query, MOST_SHOWN), choose, mayAdd ? 'Tap Add to create one.' : '')}
      `,
      onClose: () => {
        // Ends the store subscription, so that later changes don't redraw a closed sheet.
        stop()
        resolve(chosen)
      },
    })
    const stop = onChange(() => sheet.redraw())
    // Picking closes the sheet by itself, so there is nothing to confirm in a footer.
    sheet.setFooterHidden(true)
  })
}
