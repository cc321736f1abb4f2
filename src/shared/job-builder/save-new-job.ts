import { logActivity } from '../business/activity-log.ts'
import { db } from '../business/backend.ts'
import { currentPrefs } from '../business/preferences.ts'
import { changed, records } from '../business/store.ts'
import { changedRows, messageOf } from '../platform/rows.ts'
import { formatPhoneUS } from '../rules/customer-key.ts'
import { toRow } from '../rules/vehicle-info.ts'
import { customerOf, itemsOf, jobRow, NEW_VEHICLE, type NewCustomer, type NewJobForm } from './new-job-form.ts'

/**
 * Writes the job, after its customer and vehicle where those are new. The form's ids and upserts make every step safe to
 * repeat, also when only its answer was lost. A job without its lines is taken away again; a customer and a vehicle
 * once written stay, and stand in the form as chosen.
 */
export async function saveNewJob(form: NewJobForm): Promise<void> {
  if (form.newCustomer) await told('the customer', saveCustomer(form, form.newCustomer))
  if (form.vehicleId === NEW_VEHICLE && form.newVehicle.name.trim()) await told('the vehicle', saveVehicle(form))
  try {
    await told('the job', db.from('jobs').upsert(jobRow(form)).throwOnError())
    const lines = { p_job: form.jobId, p_items: itemsOf(form) }
    await told('the services', db.rpc('job_save_items', lines).throwOnError())
  } catch (error) {
    await db.rpc('job_discard_new', { p_job: form.jobId })
    throw error
  }
}

async function told(what: string, step: PromiseLike<unknown>): Promise<void> {
  try {
    await step
  } catch (error) {
    throw new Error(`Couldn't save ${what}: ${messageOf(error)}`)
  }
}

async function saveCustomer(form: NewJobForm, { id, name, phone, email }: NewCustomer): Promise<void> {
  const { default_reminders, default_offers } = currentPrefs.customer
  const values = {
    id,
    full_name: name.trim(),
    phone: formatPhoneUS(phone) || null,
    email: email.trim() || null,
    address: form.address.trim() || null,
    receive_reminders: default_reminders,
    receive_offers: default_offers,
  }
  const [row] = await changedRows(db.from('customers').upsert(values).select('*'))
  records.customers.take([{ ...row!, vehicles: [] }])
  form.customerId = id
  form.newCustomer = null
  logActivity('customer', 'created', { id, ref: row!.full_name }, `Customer ${row!.full_name} created`)
  changed()
}

async function saveVehicle(form: NewJobForm): Promise<void> {
  const { id, name, type } = form.newVehicle
  const values = { id, customer_id: form.customerId!, ...toRow({ typed: name, size: type }) }
  const [row] = await changedRows(db.from('vehicles').upsert(values).select('*'))
  const customer = customerOf(form)
  if (customer) customer.vehicles = [...customer.vehicles, row!]
  form.vehicleId = id
  changed()
}
