import { jobLine, logJobActivity, telling } from '../business/activity-log.ts'
import { BUSINESS_ID, db } from '../business/backend.ts'
import { linkTo } from '../business/customer-links.ts'
import { jobContactRow, jobEmail, jobTextPhone } from '../business/job-view.ts'
import { once } from '../business/once.ts'
import type { JobRecord } from '../business/records/job.ts'
import { findCustomer, findJob } from '../business/store.ts'
import type { Row } from '../platform/database.ts'
import { dueDay } from '../rules/invoices/due-day.ts'
import { invoiceNumber } from '../rules/invoices/invoice-number.ts'
import { invoiceToPay } from '../rules/invoices/invoices-of-job.ts'
import { customerLink } from '../rules/messages/customer-links.ts'
import { publicOrigin } from '../rules/messages/public-origin.ts'
import { skippedText } from '../rules/messages/sms.ts'
import { askingProblem } from '../rules/money/asked.ts'
import type { Day } from '../rules/time/days.ts'
import * as TovrenaTZ from '../rules/time/tz.ts'
import { round2 } from '../rules/values/cents.ts'
import { newId } from '../rules/values/new-id.ts'
import { jobOf, type SignedReceipt } from './money-calls.ts'
import { ask, askServer, insert, MoneyError, writeMoney } from './write.ts'

export { copyText } from '../platform/clipboard.ts'

/**
 * Asking a customer to pay: an invoice with a link, which is new with every send and works for as long as the job is theirs.
 */

export type InvoiceChannel = 'email' | 'sms' | 'both' | 'link'

export interface PayableInvoice {
  /**
   * Of the invoice's row. A repeated call under it sends the same invoice, with the texts as they are by then, and only to
   * where these did not go yet; so it changes with the amount alone.
   */
  id: string
  amount: number
  /** What the work on site added to the job's own price. */
  adjustments?: SignedReceipt['adjustments']
  channel?: InvoiceChannel
  /** The job's own address when left out. */
  email?: string
  title?: string
  comment?: string
  /** By the customer's terms when left out; null for no day. */
  dueBy?: Day | null
}

type NewInvoice = Omit<PayableInvoice, 'id'>

/**
 * Sends the invoices of one dialog. Where one stands but its message was refused, or nobody answered, the next press goes on
 * with it, unless that asks for something else. Without an answer a dialog opened anew does, too.
 */
export function invoiceSender(): (job: JobRecord, wanted: NewInvoice) => Promise<SentInvoice> {
  let begun = { asked: '', id: '' }
  return async (job, wanted) => {
    const charges = wanted.adjustments?.map(({ description, amount }) => [description, amount])
    const asked = JSON.stringify(['invoice', job.id, wanted.amount, charges])
    if (begun.asked !== asked) begun = { asked, id: newId() }
    const send = (id: string) => {
      begun.id = id
      return sendPayableInvoice(job, { ...wanted, id })
    }
    const sent = await once(asked, send, begun.id)
    begun.asked = ''
    return sent
  }
}

export interface SentInvoice {
  /** As people read it. */
  number: string
  token: string
}

/** Throws a `MoneyError`. When sending failed, the invoice and its link stand already. */
export async function sendPayableInvoice(job: JobRecord, wanted: PayableInvoice): Promise<SentInvoice> {
  const invoice = { dueBy: dueDay(findCustomer(job.customerId), TovrenaTZ.businessDay()), ...wanted }
  const { channel = 'email', amount, adjustments } = invoice
  const problem = askingProblem(job, amount, adjustments)
  if (problem) throw new MoneyError(problem, true)
  const email = channel === 'email' || channel === 'both' ? (invoice.email ?? jobEmail(job)).trim() : null
  const byText = channel === 'sms' || channel === 'both'
  if (!job.customerId) throw new MoneyError('This job is not fully synced to the database yet.', true)
  if (email === '') throw new MoneyError('No email on file for this customer.', true)

  const sent = await store(job, invoice)
  if (email) await mail(job, invoice, sent, email)
  if (byText) await text(invoice.id, email !== null)

  const to = [email, byText && jobTextPhone(job)].filter(Boolean).join(' and ')
  const line = to
    ? `Invoice sent — ${sent.number} to ${to}`
    : `Payment link created — ${sent.number} (copied to send by hand)`
  logJobActivity(findJob(job.id) ?? job, line, invoice.id)
  return sent
}

async function store(
  job: JobRecord,
  { id, title, comment, dueBy, adjustments = [], ...invoice }: PayableInvoice,
): Promise<SentInvoice> {
  const amount = round2(invoice.amount)
  const texts = { title: title?.trim() || null, comment: comment?.trim() || null, due_by: dueBy || null }
  const row = {
    ...texts,
    id,
    job_id: job.id,
    customer_id: job.customerId,
    status: 'Sent',
    original_amount: amount,
    final_amount: amount,
    original_service_name: job.service,
    adjustments,
    public_token: newId(),
    sent_at: new Date().toISOString(),
  }
  return writeMoney<SentInvoice>(job.id, {
    send: async () => {
      await insert(db.from('invoices').insert(row))
      // One that stood already keeps its token: the customer may have it.
      const columns = 'invoice_number,created_at,public_token,title,comment,due_by'
      const [stored] = (await ask(db.from('invoices').select(columns).eq('id', id))) ?? []
      if (!stored?.public_token) return undefined
      if (!isWorded(stored, texts)) await reword(id, texts)
      return { number: invoiceNumber(stored), token: stored.public_token }
    },
    find: ({ invoiceHistory }) => {
      const stored = invoiceHistory.find((entry) => entry.id === id)
      const isSame = stored && isWorded({ ...stored, due_by: stored.dueBy }, texts)
      return isSame && stored.publicToken ? { number: stored.number, token: stored.publicToken } : undefined
    },
  })
}

type Texts = Pick<Row<'invoices'>, 'title' | 'comment' | 'due_by'>

const isWorded = (stored: Texts, { title, comment, due_by }: Texts) =>
  stored.title === title && stored.comment === comment && stored.due_by === due_by

/** An earlier try, whose answer was lost, had stored it in other words. */
async function reword(id: string, texts: Texts): Promise<void> {
  const corrected = await ask(db.from('invoices').update(texts).eq('id', id).select('id'))
  if (corrected?.length) return
  throw new MoneyError('This invoice stands with its first texts, and you may not change them. Make a new one.', true)
}

async function mail(
  job: JobRecord,
  invoice: PayableInvoice,
  { number, token }: SentInvoice,
  to: string,
): Promise<void> {
  const data = {
    customerName: jobContactRow(job)?.name || job.customer.name,
    customerEmail: to,
    invoiceNumber: number,
    service: job.service,
    total: round2(invoice.amount),
    dueBy: invoice.dueBy || null,
    comment: invoice.comment?.trim() || null,
    publicToken: token,
  }
  const call = { action: 'invoice_link', businessId: BUSINESS_ID, id: invoice.id, data }
  await message('send-email', call, 'Failed to send invoice email.')
}

/** Where the server says that a message could not be sent, it was not, whatever the status. */
const message = (name: string, call: object, fallback: string) =>
  askServer(name, call, { fallback, errorInAnswer: true }).catch((error: MoneyError) => {
    const { status } = error
    throw status && status !== 409 ? new MoneyError(error.message, true, status) : error
  })

async function text(invoiceId: string, emailed: boolean): Promise<void> {
  const failed = emailed ? 'Emailed, but the text was not sent' : 'The text was not sent'
  const call = { action: 'invoice_link', businessId: BUSINESS_ID, id: invoiceId, data: { invoiceId } }
  const answer = await message('send-sms', call, `${failed}.`).catch((error: MoneyError) => {
    throw emailed ? new MoneyError(`${failed}: ${error.message}`, error.answered, error.status) : error
  })
  if (!answer.sent) throw new MoneyError(`${failed} (${skippedText(answer.skipped)}).`, true)
}

/** Marks an invoice that went out in another way; it gets no link by that. One that is paid or refunded stays so. */
export async function markAsSent(jobId: string, invoiceId: string): Promise<void> {
  const sent_at = new Date().toISOString()
  const line = jobLine(jobOf(jobId), 'Invoice marked as sent')
  const row = (columns: { sent_at: string; status?: string }) =>
    telling(db.from('invoices').update(columns), line).eq('id', invoiceId)
  await writeMoney(jobId, {
    send: async () => {
      await ask(row({ sent_at, status: 'Sent' }).is('sent_at', null).in('status', ['Draft', 'Sent']))
      await ask(row({ sent_at }).is('sent_at', null))
      // The moment tells this write from somebody else's, also when the browser sent it twice.
      const [stored] = (await ask(db.from('invoices').select('sent_at').eq('id', invoiceId))) ?? []
      if (!stored?.sent_at) throw new MoneyError('You may not change this invoice.', true)
      if (Date.parse(stored.sent_at) !== Date.parse(sent_at)) {
        throw new MoneyError('This invoice was already marked as sent.', true)
      }
      return true
    },
    find: ({ invoiceHistory }) => invoiceHistory.some(({ id, sentAt }) => id === invoiceId && sentAt) || undefined,
  })
}

/** The address of an invoice's pay page, on the business's own site if it has one. */
export const payLinkFor = (token: string) => linkTo('pay', token)

/** What the job page shares: always an address of the service. Null while no invoice of the job can be paid by a link. */
export function buildPayLink(job: JobRecord): string | null {
  const token = invoiceToPay(job)?.publicToken
  return token ? customerLink(publicOrigin(), 'pay', token) : null
}
