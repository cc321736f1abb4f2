/*
 * Loads a job with its parts and customer, maps the rows to shared records and builds the invoice
 * model from them. The mapped job decides which invoice is meant, while the raw row of that
 * invoice supplies its number. Formats and former vehicle names are set from the business just
 * before the model is built, and the list of payments can be narrowed afterwards.
 */
import { type CustomerRow, customerFromRow } from '../../../src/shared/business/records/customer.ts'
import { fillFromCustomer, type JobRecord, type JobRow, mapJobRow } from '../../../src/shared/business/records/job.ts'
import { type Contact, jobContact } from '../../../src/shared/rules/customers/contacts.ts'
import { type InvoiceModel, invoiceModel, paymentRows } from '../../../src/shared/rules/invoices/invoice-model.ts'
import { documentOf } from '../../../src/shared/rules/invoices/invoices-of-job.ts'
import { placeLine } from '../../../src/shared/rules/jobs/place.ts'
import { mergePdf } from '../../../src/shared/rules/settings/prefs-documents.ts'
import { mergeTax } from '../../../src/shared/rules/settings/prefs-price.ts'
import { readFormerNamesFrom } from '../../../src/shared/rules/vehicles/priced-type.ts'
import { type Business, inFormatsOf } from './business.ts'
import { type Invoice, invoiceNumber } from './invoices.ts'
import { jobToTellOf } from './jobs.ts'
import { type Database, find } from './rows.ts'

/**
 * Each name serves twice: as the table to read by job_id, and as the key under which its rows are
 * laid over the job row for mapJobRow.
 */
const PARTS = ['job_vehicles', 'job_addons', 'job_items', 'job_discounts', 'job_charges', 'payments', 'invoices']

interface Wanted {
  /** The job's own one when left out; null for a payment that no invoice asked for. */
  invoiceId?: string | null
  /** The ids of the payments to list; all of them when left out. */
  payments?: readonly string[]
}

/** What the job's invoice says, as the console shows it: everything that customers get about its money is made of this. */
export async function invoiceOfJob(
  db: Database,
  jobId: string,
  { invoiceId, payments }: Wanted,
): Promise<{ business: Business; job: JobRecord; model: InvoiceModel }> {
  const { job: row, business, customer: who, place } = await jobToTellOf(db, jobId)
  // The table and column names become part of the SQL, so they have to be constants of this code;
  // only the id travels as a parameter.
  const rowsOf = <Row>(table: string, of: string, id: string | null) => find<Row>(db, table, `${of} = $1`, [id])
  const parts: Record<string, unknown> = {}
  for (const table of PARTS) parts[table] = await rowsOf(table, 'job_id', jobId)
  const job = mapJobRow({ ...row, ...parts } as unknown as JobRow, '')

  const customer =
    who &&
    customerFromRow({
      ...who,
      vehicles: await rowsOf('vehicles', 'customer_id', who.id),
      customer_contacts: await rowsOf('customer_contacts', 'customer_id', who.id),
    } as unknown as CustomerRow)
  // The result is not used: the call works on the job itself, so it has to come before the job is
  // read for the invoice and the model.
  fillFromCustomer(job, customer)
  // Only undefined lets documentOf choose. Null, or the id of another job's invoice, finds nothing
  // in this job's history, and the model is then built without an invoice.
  const chosen = invoiceId === undefined ? documentOf(job) : job.invoiceHistory.find(({ id }) => id === invoiceId)
  const stored = (parts.invoices as Invoice[]).find(({ id }) => id === chosen?.id)
  const invoice = chosen && stored && { ...chosen, number: invoiceNumber(business, stored) }

  const around = {
    vehicles: customer?.vehicles ?? [],
    place: placeLine(place),
    people: [],
    contact: jobContact(row, customer, (customer?.contacts ?? []) as Contact[]),
    company: customer,
  }
  // This call and the next set things up for the code that builds the model. There is no await
  // from here to the return, so no other request can put its own business in between; keep it that
  // way.
  inFormatsOf(business)
  readFormerNamesFrom(() => business.former_vehicle_types)
  const prefs = { pdf: mergePdf(business.pdf_prefs), tax: mergeTax(business.tax_prefs) }
  const model = invoiceModel({ ...job, invoice, around }, { ...business }, prefs)
  if (!payments) return { business, job, model }
  // Payments stay in the job's order, ids from elsewhere drop out, and an empty list gives no
  // rows. Only the rows are replaced: the rest of the model still counts all payments of the job.
  const listed = job.payments.filter(({ id }) => payments.includes(id))
  return { business, job, model: { ...model, payments: paymentRows(listed) } }
}
