/*
 * Mails a customer the link to the inspection report of their job. It goes out only when the job
 * has at least one completed inspection and the customer has an address, and the answer lists the
 * addresses used.
 */
import { vehiclesText } from '../../src/shared/rules/jobs/job-words.ts'
import { type Call, Refusal, type ServerFunction } from './call.ts'
import { byAction } from './lib/fields.ts'
import { jobToTellOf, templateValues } from './lib/jobs.ts'
import { inspectionLink } from './lib/links.ts'
import { sendMailOnce } from './lib/messages.ts'
import { callerOnJob } from './lib/people.ts'
import { find } from './lib/rows.ts'

const MOST_ADDRESSES = 5

async function send(call: Call) {
  const told = await jobToTellOf(call.db, call.body.jobId)
  // The job is loaded first because the check needs to know which job the caller must have access
  // to.
  await callerOnJob(call, told.job)
  const done = await find(call.db, 'job_inspections', 'job_id = $1 and completed_at is not null', [told.job.id])
  if (!done.length) throw new Refusal(400, 'No inspection of this job is completed yet.')
  // Of seven addresses, the first five are written to and the other two are left out without an
  // error.
  const addresses = told.recipients.emails.slice(0, MOST_ADDRESSES)
  if (!addresses.length) throw new Refusal(400, 'The customer has no email address.')
  // The mails go out one after another, so a failure at one address ends the loop before the later
  // ones.
  for (const to of addresses) {
    await sendMailOnce(call, told.business, {
      to,
      subject: `Your vehicle inspection from ${told.business.name}`,
      body: [
        `Hi ${templateValues(told).first_name || 'there'},`,
        `The inspection report for ${[told.name, vehiclesText(told.vehicles)].filter(Boolean).join(', ') || 'your vehicle'} is ready.`,
        inspectionLink(call.origin, told.job.inspection_token),
      ],
    })
  }
  return { sentTo: addresses.join(', ') }
}

export default byAction({ send }) satisfies ServerFunction
