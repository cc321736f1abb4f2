import type { CustomerRecord } from '../../shared/business/records/customer.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findCustomer, PROPOSALS, records } from '../../shared/business/store.ts'
import type { RowChange } from '../../shared/platform/database.ts'
import { addressOf } from '../../shared/rules/customers/address-book.ts'
import { usualContact } from '../../shared/rules/customers/contacts.ts'
import { isFinished } from '../../shared/rules/jobs/job-status.ts'
import { type ChosenPlace, placeColumns } from '../../shared/rules/jobs/place.ts'
import { label } from '../../shared/rules/vehicles/vehicle-info.ts'
import type { JobChange } from './card-editor.ts'

/** Whom a job is for and where it happens, while somebody edits it. */
export interface JobCustomerForm extends ChosenPlace {
  customerId: string | null
  /** Null for a company's main one, and for a person themselves. */
  contactId: string | null
}

export function chooseCustomer(form: JobCustomerForm, customer: CustomerRecord): void {
  if (form.customerId === customer.id) return
  // A job without a customer may have a place already.
  form.address = addressOf(customer) || (form.customerId ? '' : form.address)
  form.customerId = customer.id
  form.contactId = usualContact(customer, customer.contacts)?.id ?? null
}

type EditedJob = Pick<JobRecord, 'customerId' | 'contactId' | 'serviceAddress' | 'locationType' | 'shopId'>

/** Why the form can't be saved, or empty text. */
export const customerProblem = (form: JobCustomerForm) =>
  form.locationType === 'shop' && !form.shopId ? 'Choose a shop.' : ''

type MovedJob = Pick<
  JobRecord,
  'id' | 'status' | 'customerId' | 'vehicleIds' | 'discounts' | 'payments' | 'invoiceHistory'
>

/**
 * What becomes of what hangs on a job that goes to another customer; nothing while it stays. The database does it:
 * backend/schema/procedures/job-customer.sql.
 */
export function whatMoves(job: MovedJob, { customerId }: JobCustomerForm): string[] {
  if (!job.customerId || customerId === job.customerId) return []
  const [vehicle, ...others] = findCustomer(customerId)?.vehicles ?? []
  const isPaid = job.payments.some((payment) => payment.label !== 'Tip')
  const hasOwnDiscount = job.discounts.some(({ source, code_id, agreed }) => source === 'auto' || code_id || agreed)
  const parts = [
    !job.vehicleIds.length
      ? 'The services move along.'
      : vehicle && !others.length && job.vehicleIds.length === 1
        ? `The services move along, for this customer’s ${label(vehicle)}.`
        : 'The services move along, without the former customer’s vehicles.',
    isPaid && 'What was paid stays with the job, and so does its price.',
    !isPaid && hasOwnDiscount && 'Discounts that only the former customer has are taken off.',
    job.invoiceHistory.some(({ publicToken }) => publicToken) &&
      'The invoice moves along: send it again, as the former customer’s link ends.',
    PROPOSALS.some(({ convertedToJobId }) => convertedToJobId === job.id) &&
      'The estimate stays with the former customer.',
    !isFinished(job.status) && 'Reminders go to this customer from now on. Nobody is told of the change.',
  ]
  return parts.filter((part) => part !== false)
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
    contact_id: customer?.contacts.some(({ id }) => id === contactId) ? contactId : null,
    ...placeColumns(place, customer),
  }
}

function lineOf(changed: RowChange<'jobs'>, { customerId, contactId }: JobCustomerForm): string {
  const customer = findCustomer(customerId)
  if (changed.customer_id) return `Customer changed to ${customer?.full_name || 'another customer'}`
  if (changed.shop_id) return `Moved to the shop ${records.shops.get(changed.shop_id)?.name ?? ''}`.trim()
  if (changed.location_type) return "Moved to the customer's location"
  if (changed.service_address !== undefined) return 'Service address changed'
  return `Contact changed to ${customer?.contacts.find(({ id }) => id === contactId)?.name ?? customer?.full_name}`
}
