/*
 * Serves the page of one invoice, which is found by its public token: what is due on it, and the
 * steps that a customer takes there. Each call carries out one step, and "pay" is the one that
 * charges a card. For it, payOnce looks at the job again inside moveCardMoney and hands over to
 * charge, which takes the money and records it on the invoice. The receipt is texted after that,
 * so a refused payment sends none.
 */
import { randomUUID } from 'node:crypto'
import { isSignature } from '../../../src/shared/rules/invoices/signature.ts'
import { textChoices } from '../../../src/shared/rules/messages/automatic.ts'
import { toCents } from '../../../src/shared/rules/values/cents.ts'
import { usd } from '../../../src/shared/rules/values/usd.ts'
import { type Call, Refusal } from '../../functions/call.ts'
import type { Business } from '../../functions/lib/business.ts'
import { dollars, text } from '../../functions/lib/fields.ts'
import { askedBy, type Invoice, invoiceNumber } from '../../functions/lib/invoices.ts'
import { jobToTellOf } from '../../functions/lib/jobs.ts'
import { type Database, find, rowOf } from '../../functions/lib/rows.ts'
import { chargeOf, checkAlone, moveCardMoney, payByCard, refundCard, requireCards } from '../../functions/lib/square.ts'
import { sendText, type TextMessage } from '../../functions/lib/texts.ts'

const CANCELLED = 'This job was cancelled, so nothing is due on it.'

interface Due {
  /**
   * In dollars; 0 for a cancelled job.
   */
  amount: number
  /** What the page says about it. */
  text: string
  takesCards: boolean
}

/** What the page asks for, or why it asks for nothing. */
export async function invoiceDue(db: Database, token: string): Promise<Due | undefined> {
  const [invoice] = await find<Invoice>(db, 'invoices', 'public_token = $1', [token])
  if (!invoice) return undefined
  const { job, business } = await jobToTellOf(db, invoice.job_id)
  const takesCards = business.square_enabled
  // Answered before askedBy is asked, so an amount still open on the invoice does not show for a
  // cancelled job.
  if (job.status === 'Cancelled') return { amount: 0, text: CANCELLED, takesCards }
  const amount = await askedBy(db, invoice, job)
  const how = takesCards || !amount ? '' : ` It can't be paid online right now: please ask ${business.name}.`
  return { amount, text: `Amount due: ${usd(amount)}${how && `.${how}`}`, takesCards }
}

/** What a customer does on the page that an invoice's link opens. */
export async function payPage(call: Call) {
  const token = text(call.body.token)
  const [invoice] = await find<Invoice>(call.db, 'invoices', 'public_token = $1', [token])
  if (!invoice) throw new Refusal(404, 'Not found.')
  const { job, business, customer, recipients } = await jobToTellOf(call.db, invoice.job_id)
  const due = await askedBy(call.db, invoice, job)
  // A customer may pay a part. The due steps in where no amount was read; a 0 stays 0 and is
  // refused by payOnce.
  const amount = dollars(call.body.amount) ?? due

  switch (call.body.step) {
    case 'open':
      await call.db.query('select app.open_invoice($1)', [token])
      return {}
    case 'fail':
      await call.db.query('select app.fail_invoice_payment($1, $2, $3)', [token, amount, 'Card was declined.'])
      return {}
    case 'sign': {
      const signature = text(call.body.signature)
      // Checked before the update, so a signature that can't be read leaves the stored one alone.
      if (!isSignature(signature)) throw new Refusal(400, 'The signature could not be read.')
      await call.db.query(
        `update invoices set signature_png = $2, signature_source = 'payment_page', signed_at = now() where id = $1`,
        [invoice.id, signature],
      )
      return {}
    }
    case 'comment': {
      const body = text(call.body.body)
      if (!body) throw new Refusal(400, 'Write a comment.')
      // An empty recipient name falls back to the customer's full name, which is why this is "||"
      // and not "??".
      await call.db.query(
        `insert into invoice_comments (business_id, invoice_id, author, author_name, body)
          values ($1, $2, 'customer', $3, $4)`,
        [invoice.business_id, invoice.id, recipients.name || customer?.full_name, body],
      )
      return {}
    }
    case 'pay': {
      const paymentId = await payOnce(call, invoice, amount)
      if (textChoices(business.sms_toggles).payment_receipt) {
        const body = `${business.name}: we received ${usd(amount)} for ${invoiceNumber(business, invoice)}. Thank you!`
        const message: TextMessage = {
          to: recipients.phones[0],
          body,
          action: 'payment_receipt',
          customerId: job.customer_id,
        }
        await sendText(call, business, message)
      }
      return { paid: amount, paymentId }
    }
    default:
      throw new Refusal(400, '"step" is one of open, sign, pay, fail, comment.')
  }
}

/** The page may be open twice, and the office may take money meanwhile: the job's due is looked at when nobody else charges. */
async function payOnce(call: Call, invoice: Invoice, amount: number): Promise<string> {
  const { db } = call
  // One id for this try, shared by moveCardMoney and checkAlone, which can thereby tell it from
  // other charges on the job.
  const attempt = randomUUID()
  const asked = chargeOf(invoice.job_id, toCents(amount))
  // The checks stand inside this callback because what payPage read may be out of date by now.
  // They come before charge, so a refusal here leaves the card untouched.
  const { paymentId } = await moveCardMoney(db, attempt, asked, async () => {
    await checkAlone(db, attempt, invoice.job_id)
    const { job, business } = await jobToTellOf(db, invoice.job_id)
    requireCards(business)
    // The invoice is read again too, since the amount asked depends on it as well as on the job.
    const due = await askedBy(db, await rowOf<Invoice>(db, 'invoices', invoice.id), job)
    if (job.status === 'Cancelled') throw new Refusal(400, CANCELLED)
    if (amount <= 0 || due <= 0) throw new Refusal(400, 'Nothing is due on this invoice.')
    // If the page showed $280.00 and the office took $80.00 since, paying 280 is refused with
    // "Only $200.00 is due by now".
    if (amount > due) throw new Refusal(400, `Only ${usd(due)} is due by now. Reload the page.`)
    return { paymentId: await charge(call, business, invoice, amount) }
  })
  return paymentId
}

/**
 * Charges first and records second, in two separate steps: a failure of the first is noted on the
 * invoice as a failed payment, while one of the second comes when the card was already charged.
 * Both go on to the caller, so payPage neither texts a receipt nor answers that it was paid.
 */
async function charge(call: Call, business: Business, invoice: Invoice, amount: number): Promise<string> {
  const token = invoice.public_token
  let paymentId: string
  try {
    paymentId = await payByCard(call, business)
  } catch (error) {
    // The reason is kept with the invoice; something thrown that is no Error leaves it empty.
    const reason = error instanceof Error ? error.message : ''
    await call.db.query('select app.fail_invoice_payment($1, $2, $3)', [token, amount, reason])
    throw error
  }
  try {
    await call.db.query(`select app.pay_invoice($1, $2, $3, 'VISA', '1111')`, [token, amount, paymentId])
  } catch (error) {
    // The job was cancelled while the card was charged: what can't be taken goes back at once.
    refundCard(undefined)
    throw error
  }
  return paymentId
}
