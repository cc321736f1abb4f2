/*
 * Asks for a new customer in a sheet and puts them into the book, which lives in memory alone. The
 * fields, the checks and the save share one form object, so that each sees what was typed last.
 */
import { html } from 'lit-html'
import { changed } from '../../shared/business/store.ts'
import { fieldsOf } from '../../shared/customers/entry-fields.ts'
import { mailFault } from '../../shared/rules/values/text.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { getOrCreateCustomerProfile } from './book.ts'

export const ONLY_HERE = 'Only on this phone, until the app is closed. The office does not see it.'

const MISSING = 'Please complete all fields.'

export function openAddCustomer(): void {
  // Made anew at each opening, so nothing from an earlier sheet is left in the fields.
  const form = { firstName: '', lastName: '', phone: '', email: '' }
  const input = fieldsOf('cf', form)
  const nameOf = () => [form.firstName, form.lastName].filter(Boolean).join(' ')
  TovrenaEditSheet.open({
    title: 'Add Customer',
    initialFocus: '#cf-firstname',
    body: html`
      ${noticeBar({ text: ONLY_HERE })}
      <div class="es-grid2">
        ${input('firstName', 'First Name', { attrs: { autocapitalize: 'words' } })}
        ${input('lastName', 'Last Name', { attrs: { autocapitalize: 'words' } })}
      </div>
      ${input('phone', 'Phone', { type: 'tel' })} ${input('email', 'Email', { type: 'email' })}
    `,
    // The keys are the ids of the inputs. One of the two names is enough, and a missing name is
    // told at the first one.
    validate: () => ({
      'cf-firstname': nameOf() ? '' : MISSING,
      'cf-phone': form.phone ? '' : MISSING,
      'cf-email': form.email ? mailFault(form.email) : MISSING,
    }),
    onSave: () => {
      // The mail address is the key: one that is already a key in the book updates that customer
      // instead of adding a second.
      getOrCreateCustomerProfile(form.email, { name: nameOf(), phone: form.phone, email: form.email })
      changed()
    },
  })
}
