import { html, nothing, type TemplateResult } from 'lit-html'
import { logJobActivity } from '../../shared/business/activity-log.ts'
import { chosenCustomer } from '../../shared/business/customer-search.ts'
import { changeJob } from '../../shared/business/jobs.ts'
import { screens } from '../../shared/business/screens.ts'
import { changed, findCustomer, SHOPS } from '../../shared/business/store.ts'
import { mainContact } from '../../shared/rules/contacts.ts'
import { placeForm } from '../../shared/schedule/place-form.ts'
import { field } from '../../shared/ui/edit-sheet.ts'
import { icon } from '../../shared/ui/icons.ts'
import { type CardEdit, CardEditor } from './card-editor.ts'
import {
  chooseCustomer,
  contactsOf,
  customerChange,
  customerProblem,
  type JobCustomerState,
} from './customer-change.ts'

/** Changes whom a job is for and where it happens, in its place on the job page. */
export const customerEditor = new CardEditor<JobCustomerState>({
  label: 'Edit customer for this job',
  pencil: 'jp-edit-customer',
  first: '.jp-editor button',
  begin: ({ customerId, contactId, address, locationType, shopId }) => ({
    customer: findCustomer(customerId),
    contactId,
    address,
    locationType,
    shopId,
  }),
  content: ({ job, state }) => html`
    ${customerField(state)} ${contactField(state)}
    ${placeForm({
      idp: 'jd-ce',
      place: state,
      ownShop: job.shopId,
      onChange: (change) => {
        Object.assign(state, change)
        // The field shows what is typed already.
        if (change.address === undefined) changed()
      },
    })}
  `,
  save,
})

function customerField(state: JobCustomerState): TemplateResult {
  const { customer } = state
  const { pickCustomer } = screens
  const change = async () => {
    const chosen = findCustomer(await pickCustomer?.())
    if (chosen) chooseCustomer(state, chosen)
    changed()
  }
  if (customer || !pickCustomer) return chosenCustomer(customer, pickCustomer && change)
  return html`<button type="button" class="btn" @click=${change}>
    ${icon('user', 'sm')} Choose customer
  </button>`
}

function contactField(state: JobCustomerState): TemplateResult | typeof nothing {
  const contacts = contactsOf(state.customer)
  if (!contacts.length) return nothing
  const chosen = contacts.find(({ id }) => id === state.contactId) ?? mainContact(contacts)
  return field({
    id: 'jd-ce-contact',
    label: 'Contact',
    value: chosen?.id,
    options: contacts.map(({ id, name, role }) => [id, [name, role].filter(Boolean).join(' · ')] as const),
    onInput: (id) => {
      state.contactId = id
    },
  })
}

async function save(edit: CardEdit<JobCustomerState>): Promise<boolean> {
  const { job, before, state } = edit
  edit.error = customerProblem(job, before, state)
  if (edit.error) return false
  const change = customerChange(job, before, state, SHOPS)
  if (!change) return true
  await changeJob(job, change.columns)
  logJobActivity(job, change.line)
  return true
}
