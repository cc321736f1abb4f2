import type { Row } from '../../shared/platform/database.ts'
import { rowsOf } from '../../shared/platform/rows.ts'
import { timeSlots } from '../../shared/rules/prefs.ts'
import { db } from './backend.ts'
import { myEmployee, seesOnlyAssigned } from './person.ts'
import { currentPrefs } from './preferences.ts'
import { INVOICE_COLUMNS, type InvoiceRow, invoiceEntryFromRow } from './records/invoice.ts'
import { JOB_AND_CUSTOMER_COLUMNS, type JobRecord, type JobRow, mapJobRow } from './records/job.ts'
import { paymentEntryFromRow } from './records/payment.ts'
import { CUSTOMER_ROWS, type CustomerRow, changed, JOBS } from './store.ts'

/** The records of job rows with what was paid and invoiced for them. */
export function jobsWithMoney(rows: JobRow[], payments: Row<'payments'>[], invoices: InvoiceRow[]): JobRecord[] {
  const firstSlot = timeSlots(currentPrefs.cal.hours)[0] ?? ''
  const jobs = rows.map((row) => mapJobRow(row, firstSlot))
  const byId = new Map(jobs.map((job) => [job.supabaseId, job]))
  for (const row of payments) byId.get(row.job_id)?.payments.push(paymentEntryFromRow(row))
  for (const row of invoices) byId.get(row.job_id)?.invoiceHistory.push(invoiceEntryFromRow(row))
  for (const job of jobs) {
    job.invoiceHistory.sort((a, b) => b.issueDate.getTime() - a.issueDate.getTime())
    job.invoice = job.invoiceHistory[0] ?? job.invoice
  }
  return jobs
}

/** Whether the job is in the person's working set. */
export function isMine(job: JobRecord): boolean {
  return !seesOnlyAssigned() || job.assignedEmployeeIds.includes(myEmployee()?.id ?? 0)
}

/** Reads one job anew, with its money, after something outside its own page made or changed it. */
export async function loadJob(databaseId: string): Promise<JobRecord> {
  const [jobs, payments, invoices] = await Promise.all([
    db.from('jobs').select(JOB_AND_CUSTOMER_COLUMNS).eq('id', databaseId),
    db.from('payments').select('*').eq('job_id', databaseId).order('created_at').order('id'),
    db.from('invoices').select(INVOICE_COLUMNS).eq('job_id', databaseId).order('created_at').order('id'),
  ])
  // The embedded rows make the client's own types too deep to follow.
  const rows = rowsOf(jobs) as unknown as (JobRow & { customers: CustomerRow | null })[]
  const [read] = jobsWithMoney(rows, rowsOf(payments), rowsOf(invoices) as unknown as InvoiceRow[])
  if (!read) throw new Error('This job does not exist any more, or you may not see it.')
  const customer = rows[0]?.customers
  if (customer) CUSTOMER_ROWS.set(customer.id, customer)
  const known = JOBS.find(({ id }) => id === read.id)
  const job = known ? Object.assign(known, read) : read
  if (!known && isMine(job)) JOBS.push(job)
  changed()
  return job
}
