/*
 * Lets somebody change the customer, contact and place of a job within its card. `CardEditor` gets
 * a form copied from the job, the fields to draw, a check and `customerChange`, which works out
 * what to write. The fields write straight into that form, and `changed` has the page drawn again
 * where other parts depend on the new value. The job itself stays as it was until the change is
 * saved.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { chosenCustomer } from '../../shared/business/customer-search.ts'
import { customerName } from '../../shared/business/customers.ts'
import { screens } from '../../shared/business/screens.ts'
import { changed, findCustomer } from '../../shared/business/store.ts'
import { jobContact } from '../../shared/rules/customers/contacts.ts'
import { placeForm } from '../../shared/schedule/place-form.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { field } from '../../shared/ui/sheet/edit-sheet.ts'
import { CardEditor } from './card-editor.ts'
import { chooseCustomer, customerChange, customerProblem, type JobCustomerForm, whatMoves } from './customer-change.ts'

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
  // The notice compares the job with the form, so it appears once another customer is chosen and
  // goes when the former one is chosen again.
  content: ({ job, form }) => html`
    ${customerField(form)} ${contactField(form)} ${moveNotice(whatMoves(job, form))}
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
  // The reason is kept on the edit, and the check passes only when it is empty.
  check: (edit) => {
    edit.error = customerProblem(edit.form)
    return !edit.error
  },
  change: customerChange,
})

function customerField(form: JobCustomerForm): TemplateResult {
  const customer = findCustomer(form.customerId)
  const { pickCustomer } = screens
  const change = async () => {
    // Closing the picker without a choice finds nobody and leaves the form alone.
    const chosen = findCustomer(await pickCustomer?.())
    if (chosen) chooseCustomer(form, chosen)
    changed()
  }
  // Where nothing can be picked, the customer is shown without a way to change it. The button is
  // only for a job that has nobody yet.
  if (customer || !pickCustomer) return chosenCustomer(customer, pickCustomer && change)
  return html`<button type="button" class="btn" @click=${change}>
    ${icon('user', 'sm')} Choose customer
  </button>`
}

const moveNotice = (parts: readonly string[]) => (parts.length ? noticeBar({ text: parts.join(' ') }) : nothing)

function contactField(form: JobCustomerForm): TemplateResult | typeof nothing {
  const customer = findCustomer(form.customerId)
  if (!customer?.contacts.length) return nothing
  const contacts = customer.contacts.map(
    ({ id, name, role }) => [id, [name, role].filter(Boolean).join(' · ')] as const,
  )
  const isCompany = customer.customer_type === 'business'
  // A company offers only its contacts. A person comes first in their own list under an empty
  // value, which is turned back into null when chosen.
  return field({
    id: 'jd-ce-contact',
    label: 'Contact',
    value: jobContact(form, customer, customer.contacts)?.id ?? '',
    options: isCompany ? contacts : [['', customerName(customer)], ...contacts],
    onInput: (id) => {
      form.contactId = id || null
    },
  })
}
