import { num } from '../values/cents.ts'

/** Text messages: how they are counted, and the wording of consent. */

export { formatPhoneUS as displayPhone, toE164 } from '../values/phone.ts'

/** Why the back end sent no text, as people read it. */
export function skippedText(reason: unknown): string {
  if (reason === 'no phone') return 'there is no number that can be texted'
  return reason === 'opted_out' ? 'the customer replied STOP to texts' : String(reason || 'unknown reason')
}

/**
 * For scripts outside the bundle. The system fills its own texts with the function of this name in text-templates.ts. Here a
 * key without a value disappears: a customer must never read a raw placeholder.
 */
export function fillTemplate(template: string | null | undefined, values: Readonly<Record<string, unknown>>): string {
  return (template ?? '').replace(/\{([a-z_]+)\}/g, (_, key: string) =>
    Object.hasOwn(values, key) ? String(values[key] ?? '') : '',
  )
}

// The GSM 03.38 alphabet; a text of other characters is sent, and billed, as unicode.
const GSM = new Set(
  '@£$¥èéùìòÇ\nØø\rÅåΔ_ΦΓΛΩΠΨΣΘΞÆæßÉ !"#¤%&\'()*+,-./0123456789:;<=>?¡ABCDEFGHIJKLMNOPQRSTUVWXYZÄÖÑÜ§¿abcdefghijklmnopqrstuvwxyzäöñüà',
)
const GSM_DOUBLE = new Set('^{}\\[~]|€')

export interface SegmentCount {
  chars: number
  segments: number
  unicode: boolean
}

const partsOf = (length: number, single: number, part: number) =>
  length === 0 ? 0 : length <= single ? 1 : Math.ceil(length / part)

/** Characters and message parts as a carrier bills them. */
export function segments(body: string): SegmentCount {
  let chars = 0
  for (const char of body) {
    if (GSM.has(char)) chars += 1
    else if (GSM_DOUBLE.has(char)) chars += 2
    else return { chars: body.length, segments: partsOf(body.length, 70, 67), unicode: true }
  }
  return { chars, segments: partsOf(chars, 160, 153), unicode: false }
}

/** The longest text of a campaign, with what is added to it. */
export const CAMPAIGN_LIMIT = 320
const OPT_OUT = ' Reply STOP to opt out.'

/** A campaign's text as customers get it: an offer tells them how to have no more of them. */
export function campaignText(category: string, body: string): string {
  const needsOptOut = category === 'promotional' && body !== '' && !/reply stop/i.test(body)
  return needsOptOut ? body + OPT_OUT : body
}

export function etaLabel(minutes: unknown): string {
  const total = Math.max(1, Math.round(num(minutes)))
  const hours = Math.floor(total / 60)
  const rest = total % 60
  if (hours === 0) return `${rest} min`
  return rest === 0 ? `${hours} h` : `${hours} h ${rest} min`
}

/** Approved word for word by the texting provider for the booking page. */
export function consentText(name: string): string {
  return `Yes, I would like to receive automated appointment reminders and updates via SMS/email from ${name}. Message frequency varies (~2-4 msgs per booking). Msg & data rates may apply. Reply STOP to cancel, HELP for help.`
}

export function offersText(): string {
  return 'Yes, I would like to receive exclusive offers via SMS/email. Msg & data rates may apply. Reply STOP to cancel.'
}

export interface LegalBusiness {
  name?: string | null
  email?: string | null
  phone?: string | null
  address?: string | null
}

/** The Terms of Service or Privacy Policy of a business that wrote none of its own. */
export function legalText(doc: string, business: LegalBusiness): string {
  const name = business.name || 'This business'
  const contact = [business.email, business.phone, business.address].filter(Boolean).join(' · ')
  const closing = contact ? `: ${contact}` : ''
  const paragraphs =
    doc === 'privacy'
      ? [
          `Privacy Policy — ${name}`,
          `When you book or pay, ${name} collects your name, phone number, email, address, vehicle details and the payment records of your services. We use this information only to schedule, perform and bill your services and to contact you about them.`,
          'Payments are handled by our payment provider. We never store full card numbers.',
          'Your phone number and your text-message consent are never shared with or sold to third parties or affiliates for marketing. Texts go through our messaging provider only to deliver the messages you agreed to.',
          `You may ask us at any time to see, correct or delete your information${closing || '.'}`,
          'This policy may change. The current version is always on this page.',
        ]
      : [
          `Terms of Service — ${name}`,
          `By booking with ${name} you agree to these terms. Prices, deposits and the cancellation policy are shown when you book and on your invoice.`,
          `If you agree to text messages, ${name} texts you about your appointments: confirmations, arrival updates, invoices and receipts, about 2-4 messages per booking. If you also agreed to offers, you may receive occasional promotions. Message and data rates may apply.`,
          `Reply STOP at any time to cancel; one message will confirm that you are unsubscribed. Reply HELP for help${business.phone ? `, or call ${business.phone}` : ''}. Carriers are not liable for delayed or undelivered messages.`,
          `Questions${closing}.`,
        ]
  return paragraphs.join('\n\n')
}

/** What a booking changes about a customer's consent to offers. It can switch an existing consent on, never off. */
export function marketingOptIn(
  receiveOffers: unknown,
  existing: { sms_marketing_opt_in?: boolean | null } | null | undefined,
): { sms_marketing_opt_in: boolean } | null {
  if (!existing) return { sms_marketing_opt_in: Boolean(receiveOffers) }
  return receiveOffers && existing.sms_marketing_opt_in !== true ? { sms_marketing_opt_in: true } : null
}
