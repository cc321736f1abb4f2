import { html, nothing, type TemplateResult } from 'lit-html'
import { chosenCustomer } from '../../shared/business/customer-search.ts'
import { screens } from '../../shared/business/screens.ts'
import { changed, findCustomer } from '../../shared/business/store.ts'
import { mainContact } from '../../shared/rules/customers/contacts.ts'
import { placeForm } from '../../shared/schedule/place-form.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { CardEditor } from './card-editor.ts'
import { chooseCustomer, contactsOf, customerChange, customerProblem, type JobCustomerForm } from './customer-change.ts'

/** Changes whom a job is for and where it happens, in its place on the job page. */
export const customerEditor = new CardEditor<JobCustomerForm>({
  label: 'Edit customer for this job',
  pencil: 'jp-edit-customer',
  first: '.jp-editor button',
  formOf: ({ customerId, contactId, address, locationType, shopId }) => ({
    customerId,
    contactId,
    address,
    locationType,
    shopId,
  }),
  together: [['locationType', 'shopId']],
  content: ({ job, form }) => html`
    ${customerField(form)} ${contactField(form)}
    ${placeForm({
      idp: 'jd-ce',
      place: form,
      ownShop: job.shopId,
      onChange: (change) => {
        Object.assign(form, change)
        // The field shows what is typed already.
        if (change.address === undefined) changed()
      },
    })}
  `,
  check: (edit, stored) => {
    edit.error = customerProblem(stored, edit.form)
    return !edit.error
  },
  change: customerChange,
})

function customerField(form: JobCustomerForm): TemplateResult {
  const customer = findCustomer(form.customerId)
  const { pickCustomer } = screens
  const change = async () => {
    const chosen = findCustomer(await pickCustomer?.())
    if (chosen) chooseCustomer(form, chosen)
    changed()
  }
  if (customer || !pickCustomer) return chosenCustomer(customer, pickCustomer && change)
  return html`<button type="button" class="btn" @click=${change}>
    ${icon('user', 'sm')} Choose customer
  </button>`
}

function contactField(form: JobCustomerForm): TemplateResult | typeof nothing {
  const contacts = contactsOf(findCustomer(form.customerId))
  if (!contacts.length) return nothing
  const chosen = contacts.find(({ id }) => id === form.contactId) ?? mainContact(contacts)
  return field({
    id: 'jd-ce-contact',
    label: 'Contact',
    value: chosen?.id,
    options: contacts.map(({ id, name, role }) => [id, [name, role].filter(Boolean).join(' · ')] as const),
    onInput: (id) => {
      form.contactId = id
    },
  })
}
