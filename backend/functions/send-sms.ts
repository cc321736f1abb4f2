/*
 * Texts customers on behalf of a person at the business, with one handler per action. A handler
 * finds the business, checks that the caller may act, builds the body and hands it to `sendText`;
 * `textAnswer` then turns the results into the reply. Texts about a job go to each of the job's
 * phones through `textAboutJob`, the others to a single number. An on-my-way text that was sent
 * also leaves a row in `drive_legs`.
 */
import { hasPhone } from '../../src/shared/rules/customers/phones.ts'
import { type EstimateRow, taxOnTop } from '../../src/shared/rules/invoices/estimates.ts'
import { firstName } from '../../src/shared/rules/jobs/job.ts'
import { vehiclesText } from '../../src/shared/rules/jobs/job-words.ts'
import type { TextAction } from '../../src/shared/rules/messages/conversations.ts'
import { etaLabel } from '../../src/shared/rules/messages/sms.ts'
import { fillTemplate, ON_MY_WAY } from '../../src/shared/rules/messages/text-templates.ts'
import { mergeJob } from '../../src/shared/rules/settings/prefs.ts'
import { mergeTax } from '../../src/shared/rules/settings/prefs-price.ts'
import { num } from '../../src/shared/rules/values/cents.ts'
import { phoneKey } from '../../src/shared/rules/values/phone.ts'
import { usd } from '../../src/shared/rules/values/usd.ts'
import { as } from '../identity.ts'
import { type Call, Refusal } from './call.ts'
import { type Business, businessOf, todayOf } from './lib/business.ts'
import { byAction, dataOf, text } from './lib/fields.ts'
import { type Invoice, invoiceNumber, sumToAskFor } from './lib/invoices.ts'
import { type Customer, type JobToTellOf, jobToTellOf, templateValues } from './lib/jobs.ts'
import { contactOfEstimate, requireValid } from './lib/letter-data.ts'
import { estimateLink, payLinkText } from './lib/links.ts'
import { sentOnce } from './lib/messages.ts'
import { callerOnJob, callerWith, type Person } from './lib/people.ts'
import { find, rowOf } from './lib/rows.ts'
import { sendText, type TextMessage, textAnswer } from './lib/texts.ts'

/**
 * A function rather than a constant, so that each throw makes a new error with its own stack.
 */
const NOT_FOUND = () => new Refusal(404, 'Not found.')

/** The row named, which must belong to the business that the request speaks for. */
async function ownRow<Row extends { business_id: string }>(
  call: Call,
  business: Business,
  table: string,
  given: unknown,
) {
  // The row is looked up by table and id alone, so the comparison below is what ties it to the
  // business. The refusal says no more than "Not found."
  const row = await rowOf<Row>(call.db, table, given)
  if (row.business_id !== business.business_id) throw NOT_FOUND()
  return row
}

/**
 * Both job texts start here. The caller is checked before the status, so somebody without access
 * to the job is turned away before hearing that it was cancelled.
 */
async function ownJob(call: Call): Promise<JobToTellOf & { sender: Person }> {
  const business = await businessOf(call.db, call.body.businessId)
  const told = await jobToTellOf(call.db, dataOf(call).jobId)
  if (told.job.business_id !== business.business_id) throw NOT_FOUND()
  const sender = await callerOnJob(call, told.job)
  if (told.job.status === 'Cancelled') throw new Refusal(400, 'This job was cancelled.')
  return { ...told, sender }
}

/** The same text to every phone that gets the job's messages. */
async function textAboutJob(call: Call, told: JobToTellOf & { sender: Person }, action: TextAction, body: string) {
  const results = []
  // One phone after the other: an error thrown by `sendText` ends the loop and leaves the
  // remaining phones without the text.
  for (const to of told.recipients.phones) {
    const message = { to, body, action, customerId: told.job.customer_id, sentBy: told.sender.id }
    results.push(await sendText(call, told.business, message))
  }
  return textAnswer(results)
}

async function onMyWay(call: Call) {
  const told = await ownJob(call)
  const data = dataOf(call)
  const minutes = Math.round(num(data.etaMinutes))
  // Rounding comes first: 0.4 becomes 0 and is dropped, 600.4 becomes 600 and is kept. A time out
  // of range is no error; the text then goes out without its arrival sentence.
  const eta = minutes >= 1 && minutes <= 600 ? minutes : null
  const template = mergeJob(told.business.job_prefs).templates.find(({ key }) => key === ON_MY_WAY.key)
  const arrival = eta === null ? '' : ` Arriving in about ${etaLabel(eta)}.`
  const body = fillTemplate(template?.body, templateValues(told)) + arrival
  // A preview has passed the same checks as a real text, but neither sends nor records a drive.
  if (data.preview === true) return { body }

  const answer = await textAboutJob(call, told, 'on_my_way', body)
  if ('sent' in answer) {
    // Nothing is converted: the string "12.5" becomes null, while the number 0 is kept. Null lets
    // the `coalesce` in the query fall back on the former drive.
    const point = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : null)
    // Inserts a leg for each row that `app.take_former_drive` returns. Values from this request
    // win: with an `eta` of 15 the leg gets 15 minutes, with null it gets the minutes of the
    // former drive.
    await call.db.query(
      `insert into drive_legs (business_id, employee_id, job_id, kind, day, minutes, miles, from_lat, from_lng, to_text)
        select $1, $2, $3, 'omw', $4, coalesce($5, minutes), coalesce($6, miles), coalesce($7, from_lat),
          coalesce($8, from_lng), $9
        from app.take_former_drive($2, $3, now())`,
      [
        told.business.business_id,
        told.sender.id,
        told.job.id,
        todayOf(told.business),
        eta,
        point(data.miles),
        point(data.fromLat),
        point(data.fromLng),
        told.place.address || null,
      ],
    )
  }
  return answer
}

async function readyForPickup(call: Call) {
  const told = await ownJob(call)
  if (told.place.kind !== 'shop') throw new Refusal(400, 'This is not a shop job.')
  const { first_name } = templateValues(told)
  const names = vehiclesText(told.vehicles, ' and ')
  // The plural needs both names and more than one vehicle. Two vehicles without any names still
  // read "your vehicle is", because the fallback word is singular.
  const vehicles = `your ${names || 'vehicle'} ${names && told.vehicles.length > 1 ? 'are' : 'is'}`
  // An empty name or address is dropped before joining, so no stray comma is left.
  const shop = [told.place.name, told.place.address].filter(Boolean).join(', ')
  const body = `Hi ${first_name || 'there'}, ${vehicles} ready for pickup at ${shop}. ${told.business.name}`
  return dataOf(call).preview === true ? { body } : textAboutJob(call, told, 'ready_for_pickup', body)
}

async function invoiceLink(call: Call) {
  const business = await businessOf(call.db, call.body.businessId)
  const invoice = await ownRow<Invoice>(call, business, 'invoices', dataOf(call).invoiceId)
  // The job is taken from the invoice, not from the request, so the caller's rights are checked on
  // the very job that the invoice bills.
  const told = await jobToTellOf(call.db, invoice.job_id)
  const sender = await callerOnJob(call, told.job, 'payments.create', 'payments.update')
  if (!invoice.public_token) throw new Refusal(400, 'This invoice has no payment link yet.')
  const amount = usd(await sumToAskFor(call.db, invoice, told.job))
  const link = payLinkText(business, call.origin, invoice.public_token)
  const body = `${business.name}: your invoice ${invoiceNumber(business, invoice)} for ${amount} is ready. ${link}`
  // Adding `sender` gives `told` the shape that `ownJob` returns, which `textAboutJob` needs to
  // note who sent the text.
  return textAboutJob(call, { ...told, sender }, 'invoice_link', body)
}

interface Estimate extends EstimateRow {
  business_id: string
  customer_id: string | null
  customer_name: string
  customer_phone: string | null
  contact_id: string | null
  proposal_number: string
  public_token: string | null
  price: number
}

async function estimateText(call: Call) {
  const business = await businessOf(call.db, call.body.businessId)
  const sender = await callerWith(call, business.business_id, 'proposals.create', 'proposals.update')
  const estimate = await ownRow<Estimate>(call, business, 'proposals', dataOf(call).proposalId)
  if (!estimate.public_token) throw new Refusal(400, 'This estimate has no link yet.')
  requireValid(business, estimate)
  const contact = await contactOfEstimate(call, estimate)
  // The contact's name goes before the one on the estimate, and "there" stands in when neither
  // gives a first name. The number texted below is the estimate's own either way.
  const name = firstName(contact?.name || estimate.customer_name) || 'there'
  const link = estimateLink(call.origin, estimate.public_token)
  // `taxOnTop` is joined on without a space, so whatever wording it returns has to bring its own.
  const total = `${usd(estimate.price)}${taxOnTop(estimate, mergeTax(business.tax_prefs))}`
  const result = await sendText(call, business, {
    to: estimate.customer_phone,
    body: `Hi ${name}, your estimate from ${business.name} for ${total} is ready: ${link}`,
    action: 'estimate_link',
    customerId: estimate.customer_id,
    sentBy: sender.id,
  })
  return textAnswer([result])
}

async function manualReply(call: Call) {
  const business = await businessOf(call.db, call.body.businessId)
  const sender = await callerWith(call, business.business_id, 'messages.send')
  const data = dataOf(call)
  const customer = await ownRow<Customer>(call, business, 'customers', data.customerId)
  await checkOwnCustomer(call, customer)
  // Anything but a string counts as empty, and so does a body of mere spaces. An empty body is
  // fine as long as there is a photo.
  const body = typeof data.body === 'string' ? data.body.trim() : ''
  const photo = text(data.mediaPath)
  if (!body && !photo) throw new Refusal(400, 'Write a message or add a photo.')
  // A text opens its photo to everybody who reads the conversation, so it must be the sender's own.
  if (photo && !photo.startsWith(`${business.business_id}/sms/${sender.id}/`)) {
    throw new Refusal(400, "This photo can't be sent. Please attach it again.")
  }
  // Without `toPhone` the text goes to the customer's main number. A number that the request names
  // is used only once `phoneOfCustomer` has found it with this customer.
  const to = data.toPhone ? await phoneOfCustomer(call, customer, data.toPhone) : customer.phone
  const message: TextMessage = { to, body, photo, action: 'manual_reply', customerId: customer.id, sentBy: sender.id }
  return textAnswer([await sendText(call, business, message)])
}

/** Somebody who works only on their own jobs writes only to the customers of these. */
async function checkOwnCustomer(call: Call, customer: Customer): Promise<void> {
  // The query runs through `as` with the caller and the customer's business, since neither SQL
  // function is handed a person. Without the `assigned_only` limit the first half is already true,
  // and the customer's jobs don't matter.
  const { rows } = await as(call.db, { ...call.caller, business: customer.business_id }, (tx) =>
    tx.query<{ own: boolean }>(
      `select not app.can('misc', 'assigned_only') or $1 in (select app.customers_of_seen_jobs()) as own`,
      [customer.id],
    ),
  )
  // A missing row or a null counts as a no.
  if (!rows[0]?.own) throw new Refusal(403, 'You may not do this.')
}

/**
 * Looks through the customer's own number and those of the contacts. What comes back is the key
 * made by `phoneKey`, not the number as it was typed.
 */
async function phoneOfCustomer(call: Call, customer: Customer, given: unknown): Promise<string> {
  const contacts = await find<{ phone: string | null }>(call.db, 'customer_contacts', 'customer_id = $1', [customer.id])
  const phone = phoneKey(given)
  if (!phone || !hasPhone({ ...customer, contacts }, phone)) {
    throw new Refusal(400, 'This number does not belong to the customer.')
  }
  return phone
}

async function test(call: Call) {
  const business = await businessOf(call.db, call.body.businessId)
  const sender = await callerWith(call, business.business_id, 'owner')
  const body = `This is a test text from ${business.name}. Texting works.`
  // The owner names the number in the request, so there is no customer to attach the message to.
  const message: TextMessage = { to: dataOf(call).to, body, action: 'test', sentBy: sender.id }
  return textAnswer([await sendText(call, business, message)])
}

/**
 * Each key is also the `action` that its handler puts on the message, so a rename has to cover
 * both places to keep them equal.
 */
const texts = byAction<object>({
  manual_reply: manualReply,
  on_my_way: onMyWay,
  ready_for_pickup: readyForPickup,
  invoice_link: invoiceLink,
  estimate_link: estimateText,
  test,
})

export default sentOnce(texts)
