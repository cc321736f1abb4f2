/*
 * Saves the customers that a choice selects as a CSV file. The jobs are grouped by customer once,
 * before the loop, and each row is then put together from the customer and their own history.
 */
import { isOwnerRole } from '../../shared/business/person.ts'
import { CUSTOMERS, JOBS } from '../../shared/business/store.ts'
import { saveFile } from '../../shared/platform/save-file.ts'
import { type CustomerCsvRow, customersCsv, filterCustomers, jobsByCustomer } from '../../shared/rules/lists/lists.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { STAGE_LABEL } from '../core/lists/stage-badge.ts'
import { type CustomerChoice, historyOf, type ListedCustomer, listedCustomers } from './listed.ts'

/** The chosen customers as a table for other programs, in the order in which they were added. Only for the Owner. */
export async function exportCustomers(choice: CustomerChoice): Promise<void> {
  if (!isOwnerRole()) return
  const jobsOf = jobsByCustomer(JOBS)
  const customers = filterCustomers(listedCustomers(CUSTOMERS), { ...choice, jobs: JOBS })
  const rows = customers.map((customer) => csvRow(customer, historyOf(customer, jobsOf)))
  // Building the table and saving it share one `try`, so a failure in either ends in the log and a
  // message to the user, not in a rejected promise.
  try {
    await saveFile(`customers-${dayOfDate(new Date())}.csv`, customersCsv(rows), 'text/csv')
  } catch (error) {
    console.error('[customers] not exported:', error)
    showToast('Export failed', 'error')
  }
}

function csvRow(
  { name, phone, email, record }: ListedCustomer,
  { jobs, stage, spent }: ReturnType<typeof historyOf>,
): CustomerCsvRow {
  // Jobs without a date give an empty list and so disappear. The plain sort relies on days whose
  // text order is their order in time. With no dated job, first and last are both undefined.
  const days = jobs.flatMap(({ date }) => (date ? dayOfDate(date) : [])).sort()
  return {
    name,
    phone,
    email,
    address: record.address || jobs.at(-1)?.address || '—',
    stage: STAGE_LABEL[stage],
    spent: spent.amount,
    firstJob: days[0],
    lastJob: days.at(-1),
    jobs: jobs.length,
  }
}
