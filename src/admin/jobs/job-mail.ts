import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { isToCome, jobPeopleNames, jobPlace, jobRecipients, vehiclesOnFile } from '../../shared/business/job-view.ts'
import { loadJob, writeJob } from '../../shared/business/jobs.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { findJob, JOBS, pendingBookings } from '../../shared/business/store.ts'
import { ownSettings } from '../../shared/platform/config.ts'
import { isUnanswered, messageOf } from '../../shared/platform/rows.ts'
import { callFunction, FunctionError } from '../../shared/platform/server-functions.ts'
import { countedName } from '../../shared/rules/invoices/document-lines.ts'
import { documentOf } from '../../shared/rules/invoices/invoices-of-job.ts'
import { lineItems } from '../../shared/rules/jobs/job.ts'
import { groupByVehicle } from '../../shared/rules/jobs/job-items.ts'
import { placeLine } from '../../shared/rules/jobs/place.ts'
import { type AutomaticMail, mailChoices } from '../../shared/rules/messages/automatic.ts'
import { balanceDue, totalPaid } from '../../shared/rules/money/job-balance.ts'
import { totalRows } from '../../shared/rules/money/job-totals.ts'
import { dayOfDate } from '../../shared/rules/time/days.ts'
import { num, round2 } from '../../shared/rules/values/cents.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'

/** The server's ready-made mails about one job. */

export type JobMail = Extract<AutomaticMail, 'job_confirmed' | 'reminder_24h'>

export interface MailAnswer {
  /** `off`: the business has switched this mail off. `nobody`: the customer has no address. `unknown`: no answer came. */
  outcome: 'sent' | 'failed' | 'unknown' | 'off' | 'nobody'
  sentTo: string[]
}

const MAX_RECIPIENTS = 5
/** What the server answers while it is busy with the same message. */
const STILL_SENT = 409
const LIMIT_MS = 45_000

/**
 * Sends the mail to everyone whom the job's messages go to; it counts as sent when all of them were. Under one id nobody
 * gets it twice, whoever sends it.
 */
export async function sendJobMail(job: JobRecord, action: JobMail, id: string): Promise<MailAnswer> {
  const { name, emails } = jobRecipients(job)
  const data = { ...mailData(job), customerName: name }
  const answer: MailAnswer = { outcome: emails.length ? 'sent' : 'nobody', sentTo: [] }
  for (const customerEmail of emails.slice(0, MAX_RECIPIENTS)) {
    const call = { action, businessId: BUSINESS_ID, id, data: { ...data, customerEmail } }
    try {
      const options = { fallback: 'The email could not be sent.', errorInAnswer: true, limitMs: LIMIT_MS }
      const { skipped } = await callFunction(db, 'send-email', call, options)
      if (!skipped) answer.sentTo.push(customerEmail)
      else if (answer.outcome === 'sent') answer.outcome = 'off'
    } catch (error) {
      console.warn(`[send-email] "${action}" failed:`, messageOf(error))
      const isUnknown = isUnanswered(error) || (error instanceof FunctionError && error.status === STILL_SENT)
      if (answer.outcome !== 'unknown') answer.outcome = isUnknown ? 'unknown' : 'failed'
    }
  }
  return answer
}

/**
 * That its customer has to be told of a scheduled job belongs to the job: the page on which somebody decided it may be
 * closed by then, or hear nothing of the answer. The id keeps the mail from going out twice.
 */
const ours = new Set<string>()
const underWay = new Set<string>()

/** Other pages leave it to the one on which the job was scheduled, as long as that is there. */
const OTHERS_WAIT_MS = 20_000
const AGAIN_MS = 5_000

/**
 * For `to_confirm`, where somebody schedules a job or gives a scheduled one its day. Each time is another message: what
 * went out under an earlier id may name another day. Which steps ask for it: status-change.ts, schedule-editor.ts and
 * src/admin/bookings/convert-booking.ts; in the Team app src/technician/job/run.ts.
 */
export function newConfirmation(): string {
  const id = newId()
  ours.add(id)
  return id
}

/** A request that is becoming a job brings its prices and its deposit last. */
const isWhole = ({ id }: JobRecord) => !pendingBookings().some((request) => request.id === id)

const isDue = (job: JobRecord) => job.toConfirm !== null && job.status === 'Confirmed' && isToCome(job) && isWhole(job)

/** Sends the confirmations that are due. */
export function confirmDue(): void {
  for (const { id, toConfirm } of JOBS.filter(isDue)) {
    if (!toConfirm || underWay.has(toConfirm)) continue
    underWay.add(toConfirm)
    setTimeout(() => void confirm(id, toConfirm), ours.has(toConfirm) ? 0 : OTHERS_WAIT_MS)
  }
}

async function confirm(jobId: string, id: string): Promise<void> {
  const known = findJob(jobId)
  if (!known || !isDue(known) || known.toConfirm !== id) return void underWay.delete(id)
  // With its customer: a page that lacks them would take them for somebody without an address.
  const job = await loadJob(jobId).catch(() => null)
  // Others may have cancelled or moved it while this page heard nothing.
  if (job && (!isDue(job) || job.toConfirm !== id)) return void underWay.delete(id)
  const outcome = job ? (await sendJobMail(job, 'job_confirmed', id)).outcome : 'unknown'
  if (job && outcome !== 'unknown') {
    if (ours.delete(id) || outcome === 'failed') tell(job, outcome)
    const done = db.from('jobs').update({ to_confirm: null }).eq('id', jobId).eq('to_confirm', id)
    const isNoted = await writeJob(jobId, () => done.throwOnError()).catch(() => null)
    if (isNoted) return
  }
  setTimeout(() => {
    underWay.delete(id)
    confirmDue()
  }, AGAIN_MS)
}

function tell(job: JobRecord, outcome: MailAnswer['outcome']): void {
  if (outcome === 'sent') showToast('Confirmation email sent', 'success')
  if (outcome === 'failed') showToast(`Job #${job.jobNumber} confirmed (email failed to send)`, 'error')
  if (outcome === 'off') showToast(`No confirmation email: ${SWITCHED_OFF}`)
  if (outcome === 'nobody') showToast(`No confirmation email: ${noAddress(job)}`)
}

/** After somebody gave the job a time. */
export function tellIfPast(job: JobRecord): void {
  if (job.toConfirm && job.status === 'Confirmed' && !isToCome(job)) {
    showToast('No confirmation email: this time has passed.')
  }
}

const SWITCHED_OFF = 'it is switched off in Preferences.'

/** Why the customer gets no mail when the job is scheduled, or empty text. */
export function whyNoConfirmation(job: JobRecord): string {
  if (!mailChoices(ownSettings()?.email_toggles).job_confirmed) return SWITCHED_OFF
  return jobRecipients(job).emails.length ? '' : noAddress(job)
}

/** Names the contact of a company, whose own address its jobs do not use. */
export const noAddress = (job: JobRecord) => `${jobRecipients(job).name || 'this customer'} has no email address.`

/** What the letters say of a job. */
export function mailData(job: JobRecord) {
  const vehicle = job.vehicle === '—' ? '' : job.vehicle
  return {
    customerPhone: job.customer.phone,
    service: job.nameForCustomer,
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
    invoiceNumber: documentOf(job)?.number || null,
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
  return groupByVehicle(job.items, vehiclesOnFile(job)).flatMap(({ vehicle, items }) =>
    items.map(({ name, qty, unit_price }) => ({
      name: [countedName({ name, qty }), vehicle?.label].filter(Boolean).join(' — '),
      price: round2(qty * num(unit_price)),
    })),
  )
}
