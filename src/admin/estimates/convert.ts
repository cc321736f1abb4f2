import { logActivity, logJobActivity } from '../../shared/business/activity-log.ts'
import { db } from '../../shared/business/backend.ts'
import { changeOpenEstimate, DECLINED, readEstimate } from '../../shared/business/estimates.ts'
import { loadJob } from '../../shared/business/jobs.ts'
import { insertOnce } from '../../shared/business/new-rows.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'
import type { ProposalRecord } from '../../shared/business/records/estimate.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findCustomer } from '../../shared/business/store.ts'
import { today } from '../../shared/business/today.ts'
import { isUndone } from '../../shared/platform/refusals.ts'
import { serviceAddressFor } from '../../shared/rules/customers/address-book.ts'
import { lastName } from '../../shared/rules/jobs/job.ts'
import { JOB_SOURCE } from '../../shared/rules/jobs/job-source.ts'
import { timeSlots } from '../../shared/rules/settings/prefs.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'

/**
 * Makes an estimate a job by hand, or finds the one that it became meanwhile. Customer and job take the estimate's id:
 * however many people convert it, and however often a conversion that broke off is begun again, there is one of each.
 * `isDeclined` says whether the person knew of such an answer. Answers without the job where it could not be read.
 */
export async function convertEstimate(
  estimate: ProposalRecord,
  isDeclined: boolean,
): Promise<{ job?: JobRecord; wasDone: boolean }> {
  const { id, proposalNumber: ref, customer } = estimate
  const change = (status: string) =>
    changeOpenEstimate(id, { status }, (open) => {
      const unconverted = open.is('converted_to_job_id', null)
      // Whoever converts it all the same has to know of the answer.
      return isDeclined ? unconverted : unconverted.neq('status', 'Declined')
    })
  const giveBack = () => change(unacceptedStatus(estimate))
  // Accepting it first keeps the customer from approving it online at the same time.
  const isClaimed = await change('Accepted').catch(async (error) => {
    // It may be accepted all the same, and its customer could no longer answer.
    await giveBack().catch(() => undefined)
    throw error
  })
  if (!isClaimed) {
    const { convertedToJobId, row } = await readEstimate(id)
    if (!convertedToJobId)
      throw new Error(row.status === 'Declined' && !isDeclined ? DECLINED : 'You may not change this estimate.')
    return { job: await read(convertedToJobId), wasDone: true }
  }
  let isNew: boolean
  try {
    isNew = await addJob(estimate)
  } catch (error) {
    // Where the estimate can't have its state back, the job stands and only the answer was lost.
    if (await giveBack()) throw error
    isNew = !isUndone(error)
  }
  const [job] = await Promise.all([read(id), readEstimate(id).catch(notRead)])
  if (isNew) {
    logActivity('proposal', 'converted', { id, ref }, `Proposal ${ref} for ${customer.name} converted to a job`)
    if (job) logJobActivity(job, `Job created from proposal ${ref}`)
  }
  return { job, wasDone: false }
}

const read = (jobId: string) => loadJob(jobId).catch(notRead)

function notRead(error: unknown): undefined {
  console.error('[estimates] converted, but not read again:', error)
}

const unacceptedStatus = ({ row }: ProposalRecord) => (row.declined_at ? 'Declined' : row.sent_at ? 'Sent' : 'Draft')

/** The database fills it with what the estimate offers. */
async function addJob(estimate: ProposalRecord): Promise<boolean> {
  const { id, row } = estimate
  return insertOnce(
    db.from('jobs').insert({
      id,
      customer_id: row.customer_id ?? (await addCustomer(estimate)),
      service_address: serviceAddressFor(findCustomer(row.customer_id) ?? {}),
      service_date: dayOfDate(today()),
      service_time: timeSlots(currentPrefs.cal.hours)[0],
      status: 'Quote',
      source: JOB_SOURCE.team,
    }),
  )
}

async function addCustomer({ id, customer }: ProposalRecord): Promise<string> {
  const { default_reminders, default_offers } = currentPrefs.customer
  const name = { full_name: customer.name, last_name: lastName(customer.name) || null }
  const row = { ...name, phone: customer.phone, email: customer.email }
  await insertOnce(
    db.from('customers').insert({ ...row, id, receive_reminders: default_reminders, receive_offers: default_offers }),
  )
  return id
}
