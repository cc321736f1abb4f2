/*
 * Opens the sheet in which an automatic discount is made or changed. The form object that editRule
 * returns is the state all fields share: they read from it, write into it, and save stores what it
 * holds. Typed text goes in quietly, while choices go through change, which also redraws the
 * sheet.
 */
import './discounts.css'
import { html, type TemplateResult } from 'lit-html'
import { customerSearch } from '../../../shared/business/customer-search.ts'
import { customerName } from '../../../shared/business/customers.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { removes } from '../../../shared/ui/lists/removes.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import type { Discount } from './discounts.ts'
import { type RuleForm, ruleErrors } from './form-state.ts'
import { editRule } from './saving.ts'
import { valueFields } from './value-fields.ts'

/** A discount that its customers get by themselves. */
export function openRuleForm(stored?: Discount): void {
  // The sheet is declared further down, so redraw is passed as a function that looks it up when
  // called. A call before the sheet has been opened would throw.
  const { edit, save, close } = editRule(stored, () => sheet.redraw())
  const { form } = edit
  // Kept apart from the form, as a half-typed search is nothing to store.
  let query = ''
  const change = (changes: Partial<RuleForm>) => {
    // The object is changed in place: save and the error check read the same one, and a copy would
    // leave them with old values.
    Object.assign(form, changes)
    sheet.redraw()
  }
  const text = (key: 'name' | 'domains' | 'note') => ({
    id: `dc-${key}`,
    value: form[key],
    // No redraw is needed, because the field already shows what was typed.
    onInput: (value: string) => {
      form[key] = value
    },
  })
  const sheet = TovrenaEditSheet.open({
    title: stored ? 'Edit discount' : 'New discount',
    body: () => html`
      <p class="fld-help">
        Customers on the list, and anyone with an email from these domains, get this discount on every new job
        automatically.
      </p>
      ${TovrenaEditSheet.field({
        ...text('name'),
        label: 'Name (customers see it)',
        attrs: { maxlength: 60, placeholder: 'e.g. Fairchild employees', autocomplete: 'off' },
      })}
      ${valueFields(form, change)} ${customerList()}
      ${TovrenaEditSheet.field({
        ...text('domains'),
        label: 'Company email domains',
        optional: true,
        tag: 'textarea',
        attrs: { rows: 2, placeholder: 'example.com, example.org', spellcheck: 'false' },
      })}
      ${TovrenaEditSheet.field({ ...text('note'), label: 'Internal note', optional: true, attrs: { maxlength: 500 } })}
      ${TovrenaEditSheet.switchRow({
        id: 'dc-active',
        label: 'Active',
        checked: form.isActive,
        onChange: (isActive) => change({ isActive }),
      })}
    `,
    // The stored discount goes along so that one saved without services can still have, say, its
    // note edited.
    validate: () => ruleErrors(form, stored),
    isDirty: () => edit.isDirty,
    onClose: close,
    onSave: async () => {
      await save()
      showToast('Discount saved', 'success')
    },
  })

  // Choosing and removing each put a new array into the form. Choosing filters the customer out
  // before appending, so nobody is listed twice: from c1 and c2, choosing c1 again gives c2, c1.
  // After a removal the focus goes to the search field, since the button that had it disappears.
  function customerList(): TemplateResult {
    const { customers } = form
    return html`${customerSearch({
      id: 'dc-customers',
      label: 'Customers',
      query,
      optional: true,
      onQuery: (typed) => {
        query = typed
        sheet.redraw()
      },
      onChoose: (customer) => {
        query = ''
        change({ customers: [...customers.filter((other) => other.id !== customer.id), customer] })
      },
    })}
      <div class="flow" role="group" aria-label="Chosen customers" ?hidden=${!customers.length}>
        ${customers.map(
          (customer) => html`<button
            type="button"
            class="chip"
            aria-label="Remove ${customerName(customer)}"
            @click=${removes(customerName(customer), () => {
              change({ customers: customers.filter(({ id }) => id !== customer.id) })
              document.getElementById('dc-customers')?.focus()
            })}
          >
            ${customerName(customer)}${icon('x', 'sm')}
          </button>`,
        )}
      </div>`
  }
}
