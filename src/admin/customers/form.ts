/*
 * Opens the sheet in which a customer is added or edited, and saves what was typed. Both ways draw
 * the same body and use the same checks over one form object, which the fields write into and
 * columnsOf turns into columns. A new customer is added whole, while an edit works out its changes
 * over the row as it is at the moment of writing. In both, the customer is written first and the
 * contacts second, and the save runs through once under a key made from the typed columns.
 */
import { newId } from '../../shared/rules/values/new-id.ts'
import './form.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { logLine } from '../../shared/business/activity-log.ts'
import { addCustomer, changeCustomer, readCustomer, saveContacts } from '../../shared/business/customers.ts'
import { idOf, once } from '../../shared/business/once.ts'
import { canDo } from '../../shared/business/person.ts'
import { RecordForm } from '../../shared/business/record-form.ts'
import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import { CUSTOMERS, findCustomer } from '../../shared/business/store.ts'
import { isUnanswered, messageOf } from '../../shared/platform/rows.ts'
import { TERMS } from '../../shared/rules/customers/contacts.ts'
import { shareProblem } from '../../shared/rules/values/limits.ts'
import { mailFault } from '../../shared/rules/values/text.ts'
import { percentField } from '../../shared/ui/fields/amount-fields.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import * as TovrenaContactsEditor from './contacts-editor.ts'
import { EntryIds } from './entry-ids.ts'
import { entryRows, inputId } from './entry-rows.ts'
import {
  type CustomerForm,
  columnsOf,
  EDIT,
  firstText,
  formOf,
  fullName,
  hadContacts,
  isEmailTaken,
  KINDS,
  newEntry,
} from './form-state.ts'

/** The form of a customer: people and companies, new and known ones. */

export function openNewCustomer({ phone = '' }: { phone?: string } = {}): void {
  if (!canDo('customers', 'create')) return
  // This is only the id that is offered. The save below uses the one it is handed, which is why
  // its parameter has the same name and hides this one.
  const id = newId()
  const form = formOf()
  form.phone = [{ ...newEntry('phone'), text: phone }]
  // Each form gives new ids to the same people.
  const typed = () => JSON.stringify(['customer', columnsOf(form)], (key, value) => (key === 'id' ? undefined : value))
  const sheet = openForm({
    title: 'New customer',
    initialFocus: '#cf-first',
    // The call is wrapped because sheet has no value until openForm returns; reading it while the
    // body is first drawn could throw.
    body: () => body(form, () => sheet.redraw()),
    // After a lost answer the page may know the new customer already.
    validate: () => errorsOf(form, findCustomer(idOf(typed(), id))),
    onSave: async () => {
      // Contacts are not a column of the customer, so they are split off and stored by a call of
      // their own.
      const { contacts, ...columns } = columnsOf(form)
      const save = async (id: string) => {
        // The customer has to be there before contacts are stored under its id. For a person
        // without a main contact, columnsOf leaves the contacts out and the callback below returns
        // undefined.
        await addCustomer({ ...columns, id })
        await storeContacts(id, () => contacts)
      }
      await once(typed(), save, id)
      showToast(`Customer ${fullName(form)} created.`, 'success')
    },
  })
}

export async function openEditCustomer(id: string): Promise<void> {
  if (!canDo('customers', 'update')) return
  try {
    // Asked before anything is read: a row that was in the store already may be old and is read
    // again while the form is open, whereas one fetched just now is not read twice.
    const isKnown = findCustomer(id) !== undefined
    if (!isKnown) await readCustomer(id)
    editCustomer(id, isKnown)
  } catch (error) {
    showToast(`This customer can't be edited now. ${messageOf(error)}`, 'error')
  }
}

function editCustomer(id: string, isOld: boolean): void {
  const ids = new EntryIds()
  const edit = new RecordForm({
    ...EDIT,
    find: () => findCustomer(id),
    // The shared ids let a later reading of the customer find the rows that the form already
    // shows.
    form: (customer) => formOf(customer, ids),
    read: isOld ? () => readCustomer(id) : undefined,
    redraw: () => sheet.redraw(),
  })
  // The body, the checks and the save all hold on to this one object, so it has to be changed in
  // place and not replaced.
  const { form } = edit
  const formId = newId()
  const sheet = openForm({
    title: 'Edit customer',
    body: () => body(form, () => sheet.redraw()),
    // The customer is looked up at each check, so the form is compared with what the store knows
    // now and not with the row as opened.
    validate: () => errorsOf(form, findCustomer(id)),
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    // Two writes share one line of the log.
    onSave: () => once(['customer', id, columnsOf(form)], save, formId),
  })

  async function save(lineId: string): Promise<void> {
    const name = fullName(form)
    const line = logLine('customer', 'updated', { id, ref: name }, `Customer ${name} updated`, lineId)
    // The contacts are dropped here because the second write below takes them from the same
    // changes.
    const columnsOver = (now: CustomerRecord) => {
      const { contacts: _, ...columns } = changesOver(now)
      return columns
    }
    // Each write works out the changes again from the row it is given. Should the second fail, the
    // first stays done, and storeContacts says so in its message.
    const isChanged = await changeCustomer(id, columnsOver, line)
    const isOther = await storeContacts(id, (now) => changesOver(now).contacts, line)
    // When neither write changed anything, no success is announced.
    if (isChanged || isOther) showToast(`Customer ${fullName(form)} updated.`, 'success')
  }

  // The texts are remembered before the columns are handed over for writing. If the answer gets
  // lost, the next reading can still tell that an entry stored under the new text belongs to this
  // row.
  function changesOver(now: CustomerRecord) {
    const columns = edit.columnsOver(now)
    for (const kind of KINDS) for (const row of form[kind]) ids.remember(kind, row)
    return columns
  }
}

const openForm = (options: TovrenaEditSheet.SheetOptions) =>
  TovrenaEditSheet.open({ saveLabel: 'Save customer', ...options })

async function storeContacts(...change: Parameters<typeof saveContacts>): Promise<boolean> {
  try {
    return await saveContacts(...change)
  } catch (error) {
    // Without an answer nobody knows whether the contacts were stored, so this error is passed on
    // as it is; the message below would claim that they were not.
    if (isUnanswered(error)) throw error
    throw new Error(`The customer is saved, but the contacts are not. ${messageOf(error)}`)
  }
}

/**
 * The keys are ids of inputs, and an empty text means no fault. Only the chosen type is checked:
 * an unreadable discount does not hold up a form that was switched to a person, whose columns
 * leave it out.
 */
function errorsOf(form: CustomerForm, known?: CustomerRecord): Record<string, string> {
  if (form.type === 'business') {
    return {
      'cf-business': form.business.trim() ? '' : 'Business name is required.',
      'cf-fleet': shareProblem(form.fleet),
      ...TovrenaContactsEditor.contactErrors(form.contacts, known?.contacts),
      ...emailError(form, known),
    }
  }
  return {
    'cf-first': form.first.trim() ? '' : 'First name is required.',
    ...(hadContacts(form) && TovrenaContactsEditor.contactErrors(form.contacts, known?.contacts)),
    ...emailError(form, known),
  }
}

function emailError(form: CustomerForm, known: CustomerRecord | undefined): Record<string, string> {
  const wrong = Object.fromEntries(form.email.map((row) => [inputId(row), mailFault(row.text, row.stored?.text)]))
  // This is the same row whose text isEmailTaken judges, so with a blank first row and an address
  // in the second the message appears at the second.
  const row = form.email.find(({ text }) => text.trim())
  const isTaken = row && isEmailTaken(form, known, CUSTOMERS)
  // The later key wins, so for that row this message replaces the one about how the address is
  // written.
  return isTaken ? { ...wrong, [inputId(row)]: 'A customer with this email already exists.' } : wrong
}

function body(form: CustomerForm, redraw: () => void): TemplateResult {
  // Decides only about the hint below the phones; errorsOf does not demand a phone or an email.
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
    ${entryRows({ kind: 'address', rows: form.address, redraw })}
    ${entryRows({
      kind: 'phone',
      rows: form.phone,
      help: isReachable ? undefined : 'Add at least one phone or email.',
      redraw,
    })}
    ${entryRows({ kind: 'email', rows: form.email, redraw })}
    ${form.type === 'person' && hadContacts(form) ? contactsPart(form) : nothing}
  `
}

type TextKey = 'first' | 'last' | 'business' | 'ein' | 'terms' | 'billing'

/**
 * The attributes of a field come after the common ones, so a single field can set its own
 * autocomplete.
 */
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

/**
 * Contains the contacts itself, which is why the body adds them only for a person; otherwise they
 * would appear twice.
 */
const companyFields = (form: CustomerForm) => html`
  ${text(form, 'business', { label: 'Business Name', attrs: NAME })}
  <section class="stack-3 cf-part" aria-label="Company details">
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
  ${contactsPart(form)}
`

/**
 * The callback is also called without an element when the section goes away, hence the check. It
 * is a new function at each draw, so mount runs again on the same element after each redraw.
 */
const contactsPart = (form: CustomerForm) => html`<section class="stack-3 cf-part" aria-label="Contacts">
  <h3 class="card-title">Contacts</h3>
  <div ${ref((host) => host && TovrenaContactsEditor.mount(host as HTMLElement, form, form.type === 'business'))}></div>
</section>`
