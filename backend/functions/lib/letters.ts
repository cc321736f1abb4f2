/*
 * Turns gathered data into the subject and paragraphs of each mail to a customer. Most values
 * arrive as unknown and are read through helpers such as text, num and dayText, so that a missing
 * one mostly ends as an empty text. Paragraphs that are empty or false may stay in the body:
 * trySendMail drops them, joins the others with blank lines and adds the business's name at the
 * end.
 */
import { discountRows, items, lineName, taxOnTop, totalOf } from '../../../src/shared/rules/invoices/estimates.ts'
import { formatCode, status } from '../../../src/shared/rules/money/gift.ts'
import { mergeTax } from '../../../src/shared/rules/settings/prefs-price.ts'
import { num } from '../../../src/shared/rules/values/cents.ts'
import { listOf, objectOf } from '../../../src/shared/rules/values/stored.ts'
import { usd } from '../../../src/shared/rules/values/usd.ts'
import { type Business, dayText, timeText, todayOf } from './business.ts'
import { text } from './fields.ts'
import { estimateLink, giftLink, payLink, payLinkText } from './links.ts'
import type { Mail } from './mail.ts'

/** What the mails to customers say. */

export type Data = Record<string, unknown>
/**
 * The recipient is left out because the builders don't know it; whoever sends the letter adds it.
 */
export type Letter = Omit<Mail, 'to'>

const greeting = (data: Data) => `Hi ${text(data.customerName) || 'there'},`

export function appointment(business: Business, data: Data, kind: string, opening: string): Letter {
  // Filtering before joining keeps " at " away when only the day or only the time is known.
  const when = [dayText(business, data.date), timeText(business, text(data.time))].filter(Boolean).join(' at ')
  return {
    subject: `${kind}: ${text(data.service) || 'your appointment'}`,
    body: [
      greeting(data),
      opening,
      [text(data.service), text(data.vehicle), when, text(data.address)].filter(Boolean).join('\n'),
      text(data.technician) && `With you: ${text(data.technician)}`,
      listOf(data.lineItems)
        .map(objectOf)
        .map((line) => `${text(line.name)}: ${usd(line.price)}`)
        .join('\n'),
      [`Total: ${usd(data.total)}`, `Paid: ${usd(data.deposit)}`, `Balance: ${usd(data.balance)}`].join('\n'),
    ],
  }
}

/**
 * The total is the sum due now, as invoiceData gives it, and not necessarily the full price.
 * Title, due date and comment are optional, and each disappears as a whole paragraph when empty.
 */
export function invoice(business: Business, data: Data, origin: string): Letter {
  const due = dayText(business, data.dueBy)
  return {
    subject: `Invoice ${text(data.invoiceNumber)} from ${business.name}`,
    body: [
      greeting(data),
      text(data.title),
      `Your invoice for ${text(data.service) || 'our service'} is ready: ${usd(data.total)}.`,
      due && `Due by ${due}.`,
      text(data.comment),
      payLinkText(business, origin, text(data.publicToken)),
    ],
  }
}

export function receipt(business: Business, data: Data, origin: string): Letter {
  const reference = text(data.squarePaymentId)
  // The sign carries meaning: below zero it is a refund. The texts show the amount without its
  // sign, so -40 reads as 40 refunded.
  const paid = num(data.amountPaid)
  const [amount, service] = [usd(Math.abs(paid)), text(data.service) || 'our service']
  const kind = data.isTip === true ? ' as a tip' : ''
  const tip = num(data.tip) > 0 ? ` and a tip of ${usd(data.tip)}` : ''
  // Store credit is tested first and so wins over the sign. The words about tips appear only in
  // the receipt: 100 paid with a tip of 15 says that 100 and a tip of 15 were received, while a
  // refund or credit leaves the tip out.
  const [subject, message, dated] =
    data.asCredit === true
      ? ['Store credit', `We moved ${amount} that you paid for ${service} to your store credit.`, 'Moved']
      : paid < 0
        ? ['Refund', `We refunded ${amount} for ${service}.`, 'Refunded']
        : ['Receipt', `Thank you! We received ${amount}${kind} for ${service}${tip}.`, 'Paid']
  return {
    subject: `${subject} from ${business.name}`,
    body: [
      greeting(data),
      message,
      [
        text(data.document),
        data.paidAt ? `${dated}: ${dayText(business, data.paidAt)}` : '',
        reference && `Reference: ${reference}`,
      ]
        .filter(Boolean)
        .join('\n'),
      text(data.publicToken) && `Your invoice: ${payLink(business, origin, text(data.publicToken))}`,
    ],
  }
}

export function estimate(business: Business, data: Data, origin: string): Letter {
  const until = dayText(business, data.validUntil)
  // Puts the data back under the column names of an estimate's row, which the shared functions for
  // lines, discounts and tax read.
  const row = { items: data.items, fleet_discount_percent: num(data.fleetDiscountPercent) }
  // Lines and discounts are worked out from the row, but the total is taken as given and not added
  // up here. Optional lines are marked, so that customers can tell them from the rest.
  return {
    subject: `Estimate ${text(data.estimateNumber)} from ${business.name}`,
    body: [
      greeting(data),
      [text(data.title), text(data.vehicle)].filter(Boolean).join('\n'),
      items(row)
        .map((line) => `${lineName(line)}: ${usd(totalOf([line]))}${line.optional ? ' (optional)' : ''}`)
        .join('\n'),
      ...discountRows(row).map(({ label, amount }) => `${label}: ${usd(amount)}`),
      `Total: ${usd(data.total)}${taxOnTop(row, mergeTax(business.tax_prefs))}`,
      until && `Valid until ${until}.`,
      text(data.comment),
      `View and approve: ${estimateLink(origin, text(data.publicToken))}`,
    ],
  }
}

export interface MailedGiftCard {
  name: string
  code: string
  public_token: string
  balance: number
  expires_at: string | null
  recipient_name: string | null
  purchaser_name: string | null
  message: string | null
}

/**
 * Takes the row of the card itself, unlike the other builders. Without a purchaser the mail opens
 * with "Here is a gift card", and without a last day it says nothing about one.
 */
export function giftCard(business: Business, card: MailedGiftCard, origin: string): Letter {
  const lastDay = dayText(business, card.expires_at)
  // Decided by the business's own day. It changes two paragraphs together: an expired card loses
  // the hint on how to use the code, and its last day is told as past.
  const isExpired = status(card, todayOf(business)) === 'Expired'
  const from = card.purchaser_name ? `${card.purchaser_name} sent you` : 'Here is'
  return {
    subject: `A gift card from ${business.name}`,
    body: [
      greeting({ customerName: card.recipient_name }),
      `${from} a gift card for ${business.name}.`,
      card.message,
      `${card.name}: ${usd(card.balance)}\nCode: ${formatCode(card.code)}`,
      !isExpired && 'Enter the code when you book online, or tell it to us when you pay.',
      lastDay && (isExpired ? `This card expired on ${lastDay}.` : `Use it by ${lastDay}.`),
      `See your card: ${giftLink(origin, card.public_token)}`,
    ],
  }
}
