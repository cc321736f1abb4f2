/*
 * Shows the sheet for creating or editing a discount code. `editCode` owns the form object, and
 * the fields write straight into it, so what is checked and saved is what was typed last. Picks
 * and choices go through `change`, which also redraws, while text fields just store their value.
 * The sheet's close handler hands over to `close` from the same edit.
 */
import './discounts.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { chosenCustomer, customerSearch } from '../../../shared/business/customer-search.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { whileBusy } from '../../../shared/ui/page/busy.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { type Discount, discounts } from './discounts.ts'
import { type CodeForm, codeErrors } from './form-state.ts'
import { editCode } from './saving.ts'
import { valueFields } from './value-fields.ts'

/** A discount for those who type its code. */
export function openCodeForm(stored?: Discount): void {
  // The callback refers to `sheet`, which is declared further down, so it may run only after the
  // sheet has been opened.
  const { edit, save, close } = editCode(stored, () => sheet.redraw())
  const { form } = edit
  // Codes already in use, for the check on a new one. Automatic discounts have no code and drop
  // out through the empty list. An existing code isn't compared, since it would find itself.
  const taken = stored ? [] : discounts.rows.flatMap(({ code }) => code?.code ?? [])
  let query = ''
  // Changes the form in place, because `edit` holds the same object; a copy would not be saved.
  // The redraw is needed as a pick can show or hide other fields.
  const change = (changes: Partial<CodeForm>) => {
    Object.assign(form, changes)
    sheet.redraw()
  }
  // Keeps the number as the text that was typed, so an empty field stays different from 0.
  const count = (key: 'maxUses' | 'usesPerCustomer', label: string, help?: string) =>
    TovrenaEditSheet.field({
      id: `dc-${key}`,
      label,
      help,
      value: form[key],
      attrs: { maxlength: 9, inputmode: 'numeric', autocomplete: 'off' },
      onInput: (value) => {
        form[key] = value
      },
    })
  const sheet = TovrenaEditSheet.open({
    title: stored ? `Edit code ${form.name}` : 'New code',
    // The customer field belongs to 'individual' alone. Switching the scope leaves a chosen
    // customer in the form, so switching back shows the same one.
    body: () => html`
      <div class="fld">
        <span class="fld-label" aria-hidden="true">Who can use it</span>
        ${segmented({
          label: 'Who can use it',
          className: 'dc-scope',
          value: form.scope,
          segments: [
            { value: 'group', label: 'Everyone (group)' },
            { value: 'individual', label: 'One customer (individual)' },
          ],
          onPick: (scope) => change({ scope }),
        })}
      </div>
      ${form.scope === 'individual' ? customerField() : nothing} ${codeField()} ${valueFields(form, change)}
      <div class="dc-days">
        ${count('maxUses', 'Total uses', 'Empty = no limit')} ${count('usesPerCustomer', 'Uses per customer')}
      </div>
      ${TovrenaEditSheet.switchRow({
        id: 'dc-active',
        label: 'Active',
        checked: form.isActive,
        onChange: (isActive) => change({ isActive }),
      })}
    `,
    validate: () => codeErrors(form, taken, stored),
    isDirty: () => edit.isDirty,
    onClose: close,
    // The toast waits for `save`; if that throws, it is skipped and the error goes to the sheet.
    onSave: async () => {
      await save()
      showToast('Code saved', 'success')
    },
  })

  // The code is held in `form.name`. Once stored it can be read but not changed here, so the
  // button for a new one is left out too.
  function codeField(): TemplateResult {
    return html`<div class="dc-code">
      ${TovrenaEditSheet.field({
        id: 'dc-code',
        label: 'Code',
        value: form.name,
        attrs: {
          maxlength: 20,
          placeholder: 'BLACKFRIDAY',
          autocomplete: 'off',
          autocapitalize: 'characters',
          spellcheck: 'false',
          readonly: Boolean(stored),
        },
        onInput: (name) => {
          form.name = name
        },
      })}
      ${stored ? nothing : html`<button type="button" class="btn" @click=${generate}>Generate</button>`}
    </div>`
  }

  // Shows either the chosen customer or the search. The form holds a list, but this sheet works
  // with its first entry, and choosing somebody replaces the whole list.
  function customerField(): TemplateResult {
    const [customer] = form.customers
    if (customer) return chosenCustomer(customer, () => change({ customers: [] }))
    return customerSearch({
      id: 'dc-customer',
      query,
      onQuery: (typed) => {
        query = typed
        sheet.redraw()
      },
      // The search text is cleared so that removing the customer later starts an empty search.
      onChoose: (customer) => {
        query = ''
        change({ customers: [customer] })
      },
    })
  }

  // The button is read before any waiting, because the browser clears `currentTarget` once the
  // event has been handled. The call reports a failure in `error`, and then the code in the field
  // stays as it was.
  function generate(event: Event): void {
    void whileBusy(event.currentTarget as HTMLElement, async () => {
      const { data, error } = await db.rpc('discount_new_code', { p_business: BUSINESS_ID })
      if (error) showToast(messageOf(error), 'error')
      else change({ name: data })
    })
  }
}
