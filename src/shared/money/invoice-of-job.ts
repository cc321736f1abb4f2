/*
 * Gathers what the store, the preferences and the settings know around a job and hands it to
 * `invoiceModel`, which makes the document's model.
 */
import { jobContactRow, jobPeopleNames, jobPlaceText } from '../business/job-view.ts'
import { currentPrefs } from '../business/preferences.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findCustomer } from '../business/store.ts'
import { ownSettings } from '../platform/config.ts'
import { type InvoiceModel, invoiceModel } from '../rules/invoices/invoice-model.ts'
import { documentOf } from '../rules/invoices/invoices-of-job.ts'

/** The document of a job, as the business wants its documents. Which invoice it shows, `documentOf` decides. */
export function adminInvoiceModel(job: JobRecord): InvoiceModel {
  const customer = findCustomer(job.customerId)
  // The job's own vehicles come before those of the customer. A customer who isn't found adds
  // none.
  const around = {
    vehicles: [...job.vehicleRows, ...(customer?.vehicles ?? [])],
    place: jobPlaceText(job),
    people: jobPeopleNames(job),
    contact: jobContactRow(job),
    company: customer,
  }
  // `invoice` and `around` come after the spread, so they win over fields of the same name on the
  // job.
  return invoiceModel({ ...job, invoice: documentOf(job), around }, ownSettings(), currentPrefs)
}
