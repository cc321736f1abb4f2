/*
 * Gathers what the mails about appointments, invoices, receipts and estimates say, and checks the
 * caller's rights and the address on the way. Invoices and estimates are found by their public
 * token, receipts by way of a payment, an invoice or a job number, and each lookup stays within
 * the business. Appointments alone take their words from the request, with links removed. The keys
 * of the results are those that the letter builders read, so both sides have to change together.
 */
import { type EstimateRow, estimateLetter, type MailedEstimate } from '../../../src/shared/rules/invoices/estimates.ts'
import { jobNumberText } from '../../../src/shared/rules/jobs/job-words.ts'
import { type ReceiptChoice, receiptChoices } from '../../../src/shared/rules/money/receipt-choice.ts'
import { as } from '../../identity.ts'
import { type Call, Refusal } from '../call.ts'
import { type Business, todayOf } from './business.ts'
import { dataOf, dollars, id, mailAddress, text, withoutLinks } from './fields.ts'
import { type Invoice, invoiceNumber, sumToAskFor } from './invoices.ts'
import { type JobToTellOf, jobToTellOf } from './jobs.ts'
import { callerOnJob, callerWith } from './people.ts'
import { find } from './rows.ts'

/**
 * What letters about money say. The request names the row and the address; the words are the row's own, so that nobody
 * mails texts of theirs in the name of the business.
 */

type Data = Record<string, unknown>

const noLink = () => new Refusal(400, 'This has no link yet. Save it and try again.')
const notFound = () => new Refusal(404, 'Not found.')

/**
 * The table name becomes part of the SQL and has to be a constant. A token that belongs to another
 * business is answered like an unknown one, with 404.
 */
async function rowOfLink<Row>(call: Call, business: Business, table: string): Promise<Row> {
  const token = text(dataOf(call).publicToken)
  if (!token) throw noLink()
  const [row] = await find<Row>(call.db, table, 'business_id = $1 and public_token = $2', [business.business_id, token])
  if (!row) throw notFound()
  return row
}

/**
 * Takes a customer id and an address. It allows the address if the caller may update customers or
 * jobs, or if it is the customer's own, in their list of further ones, or a contact's, in any case
 * of letters. app.can is given no person, so the query has to run under the caller's identity, as
 * checkAddress does. Without a customer only the rights can allow it.
 */
const ON_FILE = `
  select app.can('customers', 'update') or app.can('jobs', 'update') or exists (
    select from customers c where c.id = $1 and lower($2) in (
      select lower(btrim(c.email))
      union select lower(btrim(entry ->> 'email')) from jsonb_path_query(c.emails, '$[*]') entry
      union select lower(btrim(email)) from customer_contacts where customer_id = c.id)) as allowed`

/**
 * Lowers the stored addresses but not $2, which has to arrive in lower case. It asks about no
 * rights and accepts the address of any customer or contact of the business.
 */
const OF_ANY_CUSTOMER = `
  select exists (select from customers c where business_id = $1 and ($2 = lower(btrim(email))
      or exists (select from jsonb_path_query(emails, '$[*]') entry where lower(btrim(entry ->> 'email')) = $2)))
    or exists (select from customer_contacts where business_id = $1 and lower(btrim(email)) = $2) as known`

/** Of an appointment. Its words are those that the app sends, so they go to customers alone and lead nowhere. */
export async function appointmentData(call: Call, { business_id }: Business): Promise<Data> {
  await callerWith(call, business_id, 'jobs.update')
  const customerEmail = mailAddress(dataOf(call).customerEmail)
  const { rows } = await call.db.query<{ known: boolean }>(OF_ANY_CUSTOMER, [business_id, customerEmail.toLowerCase()])
  if (!rows[0]?.known) throw new Refusal(400, 'This email address does not belong to a customer.')
  // The address goes in last on purpose: withoutLinks also strips mail addresses with common
  // endings such as .com, so the copy in the body may be empty by now. It also makes the checked
  // address the one that is used.
  return { ...withoutLinks(dataOf(call)), customerEmail }
}

/** Whoever may change the customer may write to a new address; others write to those on file. */
async function checkAddress(call: Call, business: Business, customer: string | null, to: string): Promise<void> {
  // Runs as the caller within this business, because the rights in ON_FILE are those of whoever
  // the transaction stands for.
  const { rows } = await as(call.db, { ...call.caller, business: business.business_id }, (tx) =>
    tx.query<{ allowed: boolean }>(ON_FILE, [customer, to]),
  )
  if (!rows[0]?.allowed) throw new Refusal(400, 'This email address does not belong to the customer.')
}

/** The address of a letter about a job, by somebody who looks after its money. */
async function toPeopleOfJob(call: Call, business: Business, { job, recipients }: JobToTellOf): Promise<Data> {
  await callerOnJob(call, job, 'payments.create', 'payments.update')
  const customerEmail = mailAddress(dataOf(call).customerEmail)
  // Asks about this job's customer, so the address of another customer of the business does not
  // count as being on file.
  await checkAddress(call, business, job.customer_id, customerEmail)
  return { customerName: recipients.name, customerEmail }
}

interface InvoiceToMail extends Invoice {
  title: string | null
  comment: string | null
}

/**
 * The rights can be checked only after the invoice has led to its job. The total is what is due
 * now, taken from sumToAskFor, which refuses when nothing is due; a settled invoice therefore
 * yields no letter.
 */
export async function invoiceData(call: Call, business: Business): Promise<Data> {
  const invoice = await rowOfLink<InvoiceToMail>(call, business, 'invoices')
  const told = await jobToTellOf(call.db, invoice.job_id)
  return {
    ...(await toPeopleOfJob(call, business, told)),
    invoiceNumber: invoiceNumber(business, invoice),
    service: told.name,
    total: await sumToAskFor(call.db, invoice, told.job),
    dueBy: invoice.due_by,
    title: invoice.title,
    comment: invoice.comment,
    publicToken: invoice.public_token,
  }
}

/** The job whose receipt is asked for: by the payment, or by the link or number of an invoice, or by its own number. */
async function jobOfReceipt(call: Call, { business_id }: Business): Promise<string> {
  const { paymentId, publicToken, invoiceNumber } = dataOf(call)
  // "Job #1042" sets job to 1042, and "INV-2024-17" sets invoice to 17 without comparing the
  // middle part. Nine digits at most keep the number below 2 ** 31. Any other text leaves both
  // undefined.
  const [, job, invoice] = /^(?:Job #(\d{1,9})|INV-\d+-(\d{1,9}))$/.exec(text(invoiceNumber)) ?? []
  // Keys that were not sent become null, and null equals nothing, so their branches add no rows. A
  // payment id that is no UUID is refused with 404 before the query runs.
  const { rows } = await call.db.query<{ id: string }>(
    `select job_id as id from payments where business_id = $1 and id = $5
      union all select job_id from invoices where business_id = $1 and (public_token = $2 or invoice_number = $3)
      union all select id from jobs where business_id = $1 and job_number = $4 limit 1`,
    [business_id, text(publicToken) || null, invoice ?? null, job ?? null, paymentId ? id(paymentId) : null],
  )
  if (!rows[0]) throw notFound()
  return rows[0].id
}

/** Pages from before a receipt named its payment know it by what it was. */
function likePayment(choices: readonly ReceiptChoice[], sent: Data): ReceiptChoice | undefined {
  // Amount and reference both have to agree, and two missing references agree because text() makes
  // both empty. An amount that can't be read becomes null and matches no payment.
  const like = choices.filter(
    ({ amount, reference }) => amount === dollars(sent.amountPaid) && text(reference) === text(sent.squarePaymentId),
  )
  // Two payments of 50 without a reference are told apart by their date; if neither has the date
  // sent, the first one is taken.
  return like.find(({ date }) => date === sent.paidAt) ?? like[0]
}

export async function receiptData(call: Call, business: Business): Promise<Data> {
  const sent = dataOf(call)
  const told = await jobToTellOf(call.db, await jobOfReceipt(call, business))
  const people = await toPeopleOfJob(call, business, told)
  const ofJob = <Row>(table: string, where: string) => find<Row>(call.db, table, where, [told.job.id])
  const choices = receiptChoices(
    await ofJob('payments', 'job_id = $1'),
    await ofJob('invoice_payments', 'invoice_id in (select id from invoices where job_id = $1)'),
  )
  // jobOfReceipt only led to the job. The payment is picked again among the job's choices, since
  // the letter needs the amount, tip and credit as receiptChoices gives them.
  const payment = sent.paymentId ? choices.find(({ id }) => id === sent.paymentId) : likePayment(choices, sent)
  if (!payment) throw notFound()
  // A payment without an invoice looks for null and finds no row; the receipt then names the job
  // instead and carries no link.
  const [invoice] = await find<Invoice>(call.db, 'invoices', 'id = $1', [payment.invoiceId ?? null])
  return {
    ...people,
    document: invoice ? `Invoice: ${invoiceNumber(business, invoice)}` : `Job #${jobNumberText(told.job.job_number)}`,
    service: told.name,
    amountPaid: payment.amount,
    isTip: payment.method === 'Tip',
    tip: payment.tip,
    asCredit: payment.asCredit,
    paidAt: payment.date,
    squarePaymentId: payment.reference,
    publicToken: invoice?.public_token,
  }
}

/** Its customer could no longer approve it. */
export function requireValid(business: Business, { valid_until }: EstimateRow): void {
  // An estimate without a last day doesn't expire, and one that ends today still passes, since
  // equal days are not less. Today is the business's day, not the server's.
  if (valid_until && valid_until < todayOf(business)) {
    throw new Refusal(400, 'This estimate has expired. Change “Valid until” before you send it.')
  }
}

/** Whom it speaks to at a company. */
export async function contactOfEstimate({ db }: Call, estimate: { contact_id: string | null }) {
  const [contact] = await find<{ name: string }>(db, 'customer_contacts', 'id = $1', [estimate.contact_id])
  return contact
}

export async function estimateData(call: Call, business: Business): Promise<Data> {
  await callerWith(call, business.business_id, 'proposals.create', 'proposals.update')
  const estimate = await rowOfLink<MailedEstimate & { customer_id: string | null; contact_id: string | null }>(
    call,
    business,
    'proposals',
  )
  requireValid(business, estimate)
  const customerEmail = mailAddress(dataOf(call).customerEmail)
  // The address that the estimate itself carries needs no further check, whatever its case. Any
  // other has to pass checkAddress, also when the estimate has none.
  if (customerEmail.toLowerCase() !== text(estimate.customer_email).toLowerCase()) {
    await checkAddress(call, business, estimate.customer_id, customerEmail)
  }
  // The checked address follows the spread so that it wins over one that estimateLetter might
  // give.
  return { ...estimateLetter(estimate, await contactOfEstimate(call, estimate)), customerEmail }
}
