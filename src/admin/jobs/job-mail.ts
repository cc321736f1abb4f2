import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { hasTime, jobPeopleNames, jobPlace, jobRecipients } from '../../shared/business/job-view.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { ownSettings } from '../../shared/platform/config.ts'
import { messageOf } from '../../shared/platform/rows.ts'
import { callFunction } from '../../shared/platform/server-functions.ts'
import { countedName } from '../../shared/rules/invoices/document-lines.ts'
import { lineItems } from '../../shared/rules/jobs/job.ts'
import { groupByVehicle } from '../../shared/rules/jobs/job-items.ts'
import { placeLine } from '../../shared/rules/jobs/place.ts'
import { type AutomaticMail, mailChoices } from '../../shared/rules/messages/automatic.ts'
import { balanceDue, totalPaid } from '../../shared/rules/money/job-balance.ts'
import { totalRows } from '../../shared/rules/money/job-totals.ts'
import { minutesOf } from '../../shared/rules/time/clock.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import { num, round2 } from '../../shared/rules/values/cents.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'

/** The server's ready-made mails about one job. */

export type JobMail = Extract<AutomaticMail, 'job_confirmed' | 'reminder_24h'>

export interface MailAnswer {
  /** `off`: the business has switched this mail off. `nobody`: the customer has no address. */
  outcome: 'sent' | 'failed' | 'off' | 'nobody'
  sentTo: string[]
}

const MAX_RECIPIENTS = 5

/** Sends the mail to everyone whom the job's messages go to; it counts as sent when all of them were. */
export async function sendJobMail(job: JobRecord, action: JobMail): Promise<MailAnswer> {
  const { name, emails } = jobRecipients(job)
  const data = { ...mailData(job), customerName: name }
  const answer: MailAnswer = { outcome: emails.length ? 'sent' : 'nobody', sentTo: [] }
  for (const customerEmail of emails.slice(0, MAX_RECIPIENTS)) {
    try {
      const { skipped } = await callFunction(
        db,
        'send-email',
        { action, businessId: BUSINESS_ID, id: newId(), data: { ...data, customerEmail } },
        { fallback: 'The email could not be sent.', errorInAnswer: true },
      )
      if (!skipped) answer.sentTo.push(customerEmail)
      else if (answer.outcome === 'sent') answer.outcome = 'off'
    } catch (error) {
      console.warn(`[send-email] "${action}" failed:`, messageOf(error))
      answer.outcome = 'failed'
    }
  }
  return answer
}

/** Whether the job has a time that its customer can still be told. */
export function isToCome(job: JobRecord): boolean {
  const now = TovrenaTZ.now()
  const day = dayOfDate(job.date)
  if (job.undated || day !== now.day) return !job.undated && day > now.day
  return !hasTime(job) || minutesOf(job.time)! > now.minutes
}

/** Scheduled jobs whose customers hear of it once somebody picks a time that is still to come. */
const unconfirmed = new Set<string>()

export const confirmOnceTimed = ({ id }: JobRecord) => unconfirmed.add(id)

/** A time was saved for the job; `isFirst` says that it had none. */
export function confirmIfDue(job: JobRecord, isFirst: boolean): void {
  if (job.status !== 'Confirmed' || !(isFirst || unconfirmed.has(job.id))) return
  if (isToCome(job)) void confirmToCustomer(job)
  else showToast('No confirmation email: this time has passed.')
}

/** Tells the customer that the job is scheduled, and the person whether that worked. */
export async function confirmToCustomer(job: JobRecord): Promise<void> {
  unconfirmed.delete(job.id)
  const { outcome } = await sendJobMail(job, 'job_confirmed')
  if (outcome === 'sent') showToast('Confirmation email sent', 'success')
  if (outcome === 'failed') showToast('Job confirmed (email failed to send)', 'error')
  if (outcome === 'off') showToast(`No confirmation email: ${SWITCHED_OFF}`)
  if (outcome === 'nobody') showToast(`No confirmation email: ${noAddress(job)}`)
}

const SWITCHED_OFF = 'it is switched off in Preferences.'

/** Why the customer gets no mail when the job is scheduled, or empty text. */
export function whyNoConfirmation(job: JobRecord): string {
  if (!mailChoices(ownSettings()?.email_toggles).job_confirmed) return SWITCHED_OFF
  return jobRecipients(job).emails.length ? '' : noAddress(job)
}

/** Names the contact of a company, whose own address its jobs do not use. */
export const noAddress = (job: JobRecord) => `${jobRecipients(job).name || 'this customer'} has no email address.`

function mailData(job: JobRecord) {
  const vehicle = job.vehicle === '—' ? '' : job.vehicle
  return {
    customerPhone: job.customer.phone,
    service: job.service,
    vehicleType: job.vehicleType,
    vehicle,
    // The record fills in a day and a time where none was agreed; the customer must not be told those.
    date: job.undated ? null : dayOfDate(job.date),
    time: job.undated || job.allDay ? null : job.time,
    address: placeLine(jobPlace(job)),
    technician: jobPeopleNames(job).join(', ') || null,
    total: job.total,
    deposit: totalPaid(job),
    balance: balanceDue(job),
    addons: job.addons,
    invoiceNumber: job.invoice.number || null,
    lineItems: [...linesOf(job), ...adjustments(job)],
  }
}

const ADJUSTMENTS = ['adjustment', 'discount', 'fee', 'tax']

/** What stands between the lines and the total, so that the mail adds up. */
const adjustments = (job: JobRecord) =>
  totalRows(job)
    .filter(({ kind }) => ADJUSTMENTS.includes(kind))
    .map(({ label, amount }) => ({ name: label, price: amount }))

/** The job's lines as the customer agreed to them; jobs from before lines existed have their service and add-ons. */
function linesOf(job: JobRecord): { name: string; price: number }[] {
  if (!job.items.length) return lineItems(job).rows.map(({ name, total }) => ({ name, price: total }))
  return groupByVehicle(job.items, job.vehicleRows).flatMap(({ vehicle, items }) =>
    items.map(({ name, qty, unit_price }) => ({
      name: [countedName({ name, qty }), vehicle?.label].filter(Boolean).join(' — '),
      price: round2(qty * num(unit_price)),
    })),
  )
}
