import { logLine, telling } from '../../shared/business/activity-log.ts'
import { db } from '../../shared/business/backend.ts'
import { DECLINED, readEstimate, writeEstimate } from '../../shared/business/estimates.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import { firstAssigned } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findCustomer } from '../../shared/business/store.ts'
import type { NewRow } from '../../shared/platform/database.ts'
import { serviceAddressFor } from '../../shared/rules/customers/address-book.ts'
import { lastName } from '../../shared/rules/jobs/job.ts'
import { JOB_SOURCE } from '../../shared/rules/jobs/job-source.ts'
import { timeSlots } from '../../shared/rules/settings/prefs.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'

/**
 * Makes an estimate a job by hand, or finds the one that it became meanwhile. Customer and job take the estimate's id, so
 * that there is one of each. `isDeclined` says whether the person knew of such an answer. Answers without the job where it
 * could not be read.
 */
export async function convertEstimate(
  estimate: ProposalRecord,
  isDeclined: boolean,
): Promise<{ job?: JobRecord; wasDone: boolean }> {
  const { id, proposalNumber: ref, customer } = estimate
  const line = logLine('proposal', 'converted', { id, ref }, `Proposal ${ref} for ${customer.name} converted to a job`)
  const call = { p_estimate: id, p_declined: isDeclined, p_job: newJob(estimate), p_customer: newCustomer(estimate) }
  const isNew = await writeEstimate(
    id,
    async () => (await telling(db.rpc('estimate_convert', call), line).throwOnError()).data,
    (now) => (now?.convertedToJobId ? true : undefined),
  )
  if (isNew) return { job: await read(id), wasDone: false }
  const { convertedToJobId, row } = await readEstimate(id)
  if (convertedToJobId) return { job: await read(convertedToJobId), wasDone: true }
  throw new Error(row.status === 'Declined' && !isDeclined ? DECLINED : 'You may not change this estimate.')
}

const read = (jobId: string) =>
  loadJob(jobId).catch((error) => {
    console.error('[estimates] converted, but not read again:', error)
    return undefined
  })

/** The database fills it with what the estimate offers. */
const newJob = (estimate: ProposalRecord): NewRow<'jobs'> => ({
  service_address: serviceAddressFor(
    findCustomer(estimate.row.customer_id) ?? newCustomer(estimate),
    estimate.row.service_address || undefined,
  ),
  service_date: TovrenaTZ.businessDay(),
  service_time: timeSlots(currentPrefs.cal.hours)[0],
  status: 'Quote',
  source: JOB_SOURCE.team,
  assigned_to: firstAssigned()[0] ?? null,
  assigned_employee_ids: firstAssigned(),
})

/** For an estimate that was written for nobody in the list. */
const newCustomer = ({ row, customer: { name, phone, email } }: ProposalRecord): NewRow<'customers'> => ({
  full_name: name,
  last_name: lastName(name) || null,
  phone,
  email,
  address: row.service_address,
  receive_reminders: currentPrefs.customer.default_reminders,
  receive_offers: currentPrefs.customer.default_offers,
})
