import { items, taxOnTop, totalOf } from '../../src/shared/rules/invoices/estimates.ts'
import { mergeTax } from '../../src/shared/rules/settings/prefs-price.ts'
import { num } from '../../src/shared/rules/values/cents.ts'
import { listOf, objectOf } from '../../src/shared/rules/values/stored.ts'
import { usd } from '../../src/shared/rules/values/usd.ts'
import type { Call } from './call.ts'
import { type Business, businessOf, dayText, moneyText, timeText } from './lib/business.ts'
import { byAction, dataOf, mailAddress, text } from './lib/fields.ts'
import { estimateData, invoiceData, receiptData } from './lib/letter-data.ts'
import { estimateLink, payLink } from './lib/links.ts'
import { checkMailLimit, type Mail, trySendMail } from './lib/mail.ts'
import { sentOnce } from './lib/messages.ts'
import { callerWith } from './lib/people.ts'

type Data = Record<string, unknown>
type Letter = Omit<Mail, 'to'>

const greeting = (data: Data) => `Hi ${text(data.customerName) || 'there'},`

function appointment(business: Business, data: Data, subject: string, opening: string): Letter {
  const money = (amount: unknown) => moneyText(business, amount)
  const when = [dayText(business, data.date), timeText(business, text(data.time))].filter(Boolean).join(' at ')
  return {
    subject,
    body: [
      greeting(data),
      opening,
      [text(data.service), text(data.vehicle), when, text(data.address)].filter(Boolean).join('\n'),
      text(data.technician) && `With you: ${text(data.technician)}`,
      listOf(data.lineItems)
        .map(objectOf)
        .map((line) => `${text(line.name)}: ${money(line.price)}`)
        .join('\n'),
      [`Total: ${money(data.total)}`, `Paid: ${money(data.deposit)}`, `Balance: ${money(data.balance)}`].join('\n'),
    ],
  }
}

function invoice(business: Business, data: Data, origin: string): Letter {
  const due = dayText(business, data.dueBy)
  return {
    subject: `Invoice ${text(data.invoiceNumber)} from ${business.name}`,
    body: [
      greeting(data),
      `Your invoice for ${text(data.service) || 'our service'} is ready: ${moneyText(business, data.total)}.`,
      due && `Due by ${due}.`,
      text(data.comment),
      `View and pay: ${payLink(business, origin, text(data.publicToken))}`,
    ],
  }
}

function receipt(business: Business, data: Data, origin: string): Letter {
  const reference = text(data.squarePaymentId)
  const paid = num(data.amountPaid)
  const [amount, service] = [moneyText(business, Math.abs(paid)), text(data.service) || 'our service']
  const [subject, message, dated] =
    data.asCredit === true
      ? ['Store credit', `We moved ${amount} that you paid for ${service} to your store credit.`, 'Moved']
      : paid < 0
        ? ['Refund', `We refunded ${amount} for ${service}.`, 'Refunded']
        : ['Receipt', `Thank you! We received ${amount} for ${service}.`, 'Paid']
  return {
    subject: `${subject} from ${business.name}`,
    body: [
      greeting(data),
      message,
      [
        text(data.invoiceNumber) && `Invoice: ${text(data.invoiceNumber)}`,
        data.paidAt ? `${dated}: ${dayText(business, data.paidAt)}` : '',
        reference && `Reference: ${reference}`,
      ]
        .filter(Boolean)
        .join('\n'),
      text(data.publicToken) && `Your invoice: ${payLink(business, origin, text(data.publicToken))}`,
    ],
  }
}

function estimate(business: Business, data: Data, origin: string): Letter {
  const until = dayText(business, data.validUntil)
  return {
    subject: `Estimate ${text(data.estimateNumber)} from ${business.name}`,
    body: [
      greeting(data),
      [text(data.title), text(data.vehicle)].filter(Boolean).join('\n'),
      items({ items: data.items })
        .map((line) => `${line.name}: ${usd(totalOf([line]))}${line.optional ? ' (optional)' : ''}`)
        .join('\n'),
      `Total: ${usd(data.total)}${taxOnTop({ items: data.items }, mergeTax(business.tax_prefs))}`,
      until && `Valid until ${until}.`,
      text(data.comment),
      `View and approve: ${estimateLink(business, origin, text(data.publicToken))}`,
    ],
  }
}

/** A letter of which `read` checks the caller and gives the contents; `toggle` names the business's switch for it. */
function letter(
  read: (call: Call, business: Business) => Promise<Data>,
  write: (business: Business, data: Data, origin: string) => Letter,
  toggle?: string,
) {
  return async (call: Call): Promise<object> => {
    const business = await businessOf(call.db, call.body.businessId)
    const data = await read(call, business)
    const to = mailAddress(data.customerEmail)
    if (toggle && business.email_toggles?.[toggle] === false) return { sent: false, skipped: 'switched off' }
    await checkMailLimit(call, business, to)
    return trySendMail(call, business, { to, ...write(business, data, call.origin) })
  }
}

async function jobData(call: Call, { business_id }: Business): Promise<Data> {
  await callerWith(call, business_id, 'jobs.update')
  return dataOf(call)
}

const letters = byAction({
  job_confirmed: letter(
    jobData,
    (business, data) =>
      appointment(business, data, `Confirmed: ${text(data.service)}`, 'Your appointment is confirmed.'),
    'job_confirmed',
  ),
  reminder_24h: letter(jobData, (business, data) =>
    appointment(business, data, `Reminder: ${text(data.service)}`, 'This is a reminder of your appointment.'),
  ),
  invoice_link: letter(invoiceData, invoice),
  payment_receipt: letter(receiptData, receipt),
  estimate_link: letter(estimateData, estimate),
})

export default sentOnce(letters)
