import './form.css'
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { logActivity } from '../../shared/business/activity-log.ts'
import { addCustomer, changeCustomer, readCustomer } from '../../shared/business/customers.ts'
import { canDo } from '../../shared/business/person.ts'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import { CUSTOMERS, findCustomer } from '../../shared/business/store.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { TERMS } from '../../shared/rules/contacts.ts'
import { percentField } from '../../shared/ui/amount-fields.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { segmented } from '../../shared/ui/segmented.ts'
import { showToast } from '../../shared/ui/toast.ts'
import * as TovrenaContactsEditor from './contacts-editor.ts'
import { entryRows, inputId } from './entry-rows.ts'
import {
  type CustomerForm,
  changedColumns,
  firstText,
  formOf,
  fullName,
  isEmailTaken,
  newColumns,
  newEntry,
} from './form-state.ts'

/** The one form for people and companies, new and known ones. */

export function openNewCustomer({ phone = '' }: { phone?: string } = {}): void {
  if (!canDo('customers', 'create')) return
  const id = crypto.randomUUID()
  const form = formOf()
  form.entries.phone = [{ ...newEntry('phone'), text: phone }]
  let isStored = false
  openForm({ form }, async () => {
    const columns = newColumns(form)
    if (isStored) await changeCustomer(id, columns)
    else await addCustomer({ ...columns, id })
    isStored = true
    await saveContacts(id, form)
    showToast(`Customer ${fullName(form)} created.`, 'success')
  })
}

export async function openEditCustomer(id: string): Promise<void> {
  if (!canDo('customers', 'update')) return
  const known = findCustomer(id)
  const newest = readCustomer(id)
  try {
    const view = viewOf(known ?? (await newest))
    const sheet = openForm(view, () => saveEdit(view))
    // What a colleague changed meanwhile comes in as long as nobody has begun to edit.
    const customer = await newest
    if (sheet.isDirty() || JSON.stringify(customer) === JSON.stringify(view.opened)) return
    Object.assign(view, viewOf(customer))
    sheet.redraw()
    sheet.markClean()
  } catch (error) {
    // Saving reads the customer again.
    if (known) console.warn('[customers] not read anew:', error)
    else showToast(`This customer can't be edited now. ${messageOf(error)}`, 'error')
  }
}

interface FormView {
  form: CustomerForm
  /** As they were when the form was filled; the record itself goes on changing. */
  opened?: CustomerRecord
}

const viewOf = (customer: CustomerRecord) => ({ form: formOf(customer), opened: structuredClone(customer) })

async function saveEdit({ form, opened }: Required<FormView>): Promise<void> {
  const { id } = opened
  let isChanged = false
  try {
    isChanged = await changeCustomer(id, (now) => changedColumns(form, opened, now))
    isChanged = (await saveContacts(id, form, opened)) || isChanged
  } finally {
    const name = fullName(form)
    if (isChanged) logActivity('customer', 'updated', { id, ref: name }, `Customer ${name} updated`)
  }
  if (isChanged) showToast(`Customer ${fullName(form)} updated.`, 'success')
}

/** A person has none; those of a former company wait for its return. */
async function saveContacts(id: string, { type, contacts }: CustomerForm, opened?: CustomerRecord): Promise<boolean> {
  if (type === 'person') return false
  try {
    return await TovrenaContactsEditor.sync(id, opened?.contacts ?? [], contacts)
  } catch (error) {
    throw new Error(`The customer is saved, but the contacts are not. ${messageOf(error)}`)
  }
}

function openForm(view: FormView, onSave: () => Promise<void>): TovrenaEditSheet.SheetHandle {
  const sheet = TovrenaEditSheet.open({
    title: view.opened ? 'Edit customer' : 'New customer',
    saveLabel: 'Save customer',
    initialFocus: view.opened ? undefined : '#cf-first',
    body: () => body(view, () => sheet.redraw()),
    validate: () => errorsOf(view),
    onSave,
  })
  return sheet
}

function errorsOf({ form, opened }: FormView): Record<string, string> {
  if (form.type === 'business') {
    return {
      'cf-business': form.business.trim() ? '' : 'Business name is required.',
      'cf-fleet': Number.isNaN(form.fleet) ? 'Enter a percentage.' : '',
      ...TovrenaContactsEditor.contactErrors(form.contacts),
      ...emailError(form, opened),
    }
  }
  return { 'cf-first': form.first.trim() ? '' : 'First name is required.', ...emailError(form, opened) }
}

function emailError(form: CustomerForm, opened: CustomerRecord | undefined): Record<string, string> {
  const row = form.entries.email.find(({ text }) => text.trim())
  const isTaken = row && isEmailTaken(form, opened, CUSTOMERS)
  return isTaken ? { [inputId(row)]: 'A customer with this email already exists.' } : {}
}

function body({ form }: FormView, redraw: () => void): TemplateResult {
  const isReachable = firstText(form, 'phone') || firstText(form, 'email')
  return html`
    ${segmented({
      label: 'Customer type',
      value: form.type,
      segments: [
        { value: 'person', label: 'Person', icon: 'user' },
        { value: 'business', label: 'Business', icon: 'building' },
      ],
      onPick: (type) => {
        form.type = type
        redraw()
      },
    })}
    ${form.type === 'business' ? companyFields(form) : personFields(form)}
    ${entryRows({ kind: 'address', rows: form.entries.address, redraw })}
    ${entryRows({
      kind: 'phone',
      rows: form.entries.phone,
      help: isReachable ? undefined : 'Add at least one phone or email.',
      redraw,
    })}
    ${entryRows({ kind: 'email', rows: form.entries.email, redraw })}
  `
}

type TextKey = 'first' | 'last' | 'business' | 'ein' | 'terms' | 'billing'

const text = (form: CustomerForm, key: TextKey, options: Omit<TovrenaEditSheet.FieldOptions, 'id'>) =>
  TovrenaEditSheet.field({
    ...TovrenaEditSheet.typedInto(form, 'cf')(key),
    ...options,
    attrs: { autocomplete: 'off', ...options.attrs },
  })

const NAME = { maxlength: 120, autocapitalize: 'words' }

const personFields = (form: CustomerForm) => html`<div class="es-grid2">
  ${text(form, 'first', { label: 'First Name', attrs: NAME })}
  ${text(form, 'last', { label: 'Last Name', optional: true, attrs: NAME })}
</div>`

const companyFields = (form: CustomerForm) => html`
  ${text(form, 'business', { label: 'Business Name', attrs: NAME })}
  <section class="cf-part" aria-label="Company details">
    <h3 class="card-title">Company details</h3>
    <div class="es-grid2">
      ${text(form, 'ein', { label: 'EIN', optional: true, attrs: { maxlength: 20 } })}
      ${text(form, 'terms', { label: 'Payment terms', options: [['', 'Not set'], ...Object.entries(TERMS)] })}
    </div>
    ${text(form, 'billing', { label: 'Billing address', optional: true, attrs: { maxlength: 300 } })}
    ${percentField({
      id: 'cf-fleet',
      label: 'Fleet discount %',
      optional: true,
      percent: form.fleet,
      onInput: (percent) => {
        form.fleet = percent
      },
    })}
  </section>
  <section class="cf-part" aria-label="Contacts">
    <h3 class="card-title">Contacts</h3>
    <div ${ref((host) => host && TovrenaContactsEditor.mount(host as HTMLElement, form.contacts))}></div>
  </section>
`
