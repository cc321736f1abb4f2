import { db } from '../business/backend.ts'
import { addCustomer, saveVehicle } from '../business/customers.ts'
import { currentPrefs } from '../business/preferences.ts'
import { messageOf } from '../platform/rows.ts'
import { formatPhoneUS } from '../rules/customer-key.ts'
import { toRow } from '../rules/vehicle-info.ts'
import { itemsOf, jobRow, NEW_VEHICLE, type NewCustomer, type NewJobForm } from './new-job-form.ts'

/**
 * Writes the job, after its customer and vehicle where those are new. The form's ids and upserts make every step safe to
 * repeat, also when only its answer was lost. A job without its lines is taken away again; a customer and a vehicle
 * once written stay, and stand in the form as chosen.
 */
export async function saveNewJob(form: NewJobForm): Promise<void> {
  if (form.newCustomer) await told('the customer', saveNewCustomer(form, form.newCustomer))
  if (form.vehicleId === NEW_VEHICLE && form.newVehicle.name.trim()) await told('the vehicle', addVehicle(form))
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

async function saveNewCustomer(form: NewJobForm, { id, name, phone, email }: NewCustomer): Promise<void> {
  const { default_reminders, default_offers } = currentPrefs.customer
  await addCustomer({
    id,
    full_name: name.trim(),
    phone: formatPhoneUS(phone) || null,
    email: email.trim() || null,
    address: form.address.trim() || null,
    receive_reminders: default_reminders,
    receive_offers: default_offers,
  })
  form.customerId = id
  form.newCustomer = null
}

async function addVehicle(form: NewJobForm): Promise<void> {
  const { id, name, type } = form.newVehicle
  await saveVehicle(form.customerId!, id, toRow({ typed: name, size: type }))
  form.vehicleId = id
}
