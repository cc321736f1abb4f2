import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findCustomer, records } from '../../shared/business/store.ts'
import type { RowChange } from '../../shared/platform/database.ts'
import { addressOf } from '../../shared/rules/customers/address-book.ts'
import { mainContact } from '../../shared/rules/customers/contacts.ts'
import { firstName } from '../../shared/rules/jobs/job.ts'
import { type ChosenPlace, placeColumns } from '../../shared/rules/jobs/place.ts'
import type { JobChange } from './card-editor.ts'

/** Whom a job is for and where it happens, while somebody edits it. */
export interface JobCustomerForm extends ChosenPlace {
  customerId: string | null
  /** Null for the main one. */
  contactId: string | null
}

export function chooseCustomer(form: JobCustomerForm, customer: CustomerRecord): void {
  if (form.customerId === customer.id) return
  // A job without a customer may have a place already.
  form.address = addressOf(customer) || (form.customerId ? '' : form.address)
  form.customerId = customer.id
  form.contactId = mainContact(contactsOf(customer))?.id ?? null
}

/** Persons are reached directly. */
export const contactsOf = (customer: CustomerRecord | undefined) =>
  customer?.customer_type === 'business' ? customer.contacts : []

type EditedJob = Pick<JobRecord, 'customerId' | 'contactId' | 'serviceAddress' | 'locationType' | 'shopId' | 'items'>

/** Why the form can't be saved, or empty text. */
export function customerProblem(job: EditedJob, form: JobCustomerForm): string {
  if (form.customerId !== job.customerId && job.items.some(({ vehicle_id }) => vehicle_id)) {
    const name = firstName(findCustomer(job.customerId)?.full_name)
    return `This job has ${name || 'the customer'}’s vehicles. Remove them in Line items first.`
  }
  return form.locationType === 'shop' && !form.shopId ? 'Choose a shop.' : ''
}

/** What the editor writes, and how the activity tells it; null when nothing was changed. */
export function customerChange(job: EditedJob, before: JobCustomerForm, after: JobCustomerForm): JobChange | null {
  const wanted = columnsOf(after)
  const changed = changedColumns(columnsOf(before), wanted)
  if (!Object.keys(changed).length) return null
  const columns = {
    // The job may name an address that goes without saying at its customer, and would keep it at another one.
    ...changedColumns(storedColumns(job), wanted),
    // Whoever else got the messages belongs to the former customer.
    ...(changed.customer_id && { notify_contact_ids: [] }),
  }
  return { columns, line: lineOf(changed, after) }
}

type Columns = ReturnType<typeof columnsOf>

const changedColumns = (before: Columns, after: Columns): RowChange<'jobs'> =>
  Object.fromEntries(Object.entries(after).filter(([key, value]) => value !== before[key as keyof Columns]))

const storedColumns = (job: EditedJob): Columns => ({
  customer_id: job.customerId,
  contact_id: job.contactId,
  service_address: job.serviceAddress,
  location_type: job.locationType,
  shop_id: job.shopId,
})

function columnsOf({ customerId, contactId, ...place }: JobCustomerForm) {
  const customer = findCustomer(customerId)
  return {
    customer_id: customerId,
    contact_id: contactsOf(customer).some(({ id }) => id === contactId) ? contactId : null,
    ...placeColumns(place, customer),
  }
}

function lineOf(changed: RowChange<'jobs'>, { customerId, contactId }: JobCustomerForm): string {
  const customer = findCustomer(customerId)
  if (changed.customer_id) return `Customer changed to ${customer?.full_name || 'another customer'}`
  if (changed.shop_id) return `Moved to the shop ${records.shops.get(changed.shop_id)?.name ?? ''}`.trim()
  if (changed.location_type) return "Moved to the customer's location"
  if (changed.service_address !== undefined) return 'Service address changed'
  return `Contact changed to ${contactsOf(customer).find(({ id }) => id === contactId)?.name}`
}
