import { Changes } from '../../shared/rules/values/changes-since.ts'
import { objectOf } from '../../shared/rules/values/stored.ts'
import { cut } from '../../shared/rules/values/text.ts'

/** Which texts go out by themselves, and the business's own legal texts, as the settings row keeps them. */

export const LONGEST_LEGAL_TEXT = 20_000

export const AUTOMATIC_TEXTS = [
  { key: 'booking_confirmation', label: 'Booking confirmation (paid online bookings)', unset: false },
  { key: 'payment_receipt', label: 'Payment receipt (invoice paid online)', unset: false },
  { key: 'reminder_24h', label: 'Reminder about 24 hours before the job', unset: true },
  { key: 'review_request', label: 'Thank-you with your Google review link after the job', unset: true },
] as const

type AutomaticText = (typeof AUTOMATIC_TEXTS)[number]['key']

export interface TextingChoices {
  toggles: Record<AutomaticText, boolean>
  /** Without it the public pages show the texts that are written for every business. */
  ownLegal: boolean
  terms: string
  privacy: string
}

export function choicesOf(toggles: unknown, legal: unknown): TextingChoices {
  const stored = objectOf(toggles)
  const { terms_text: terms, privacy_text: privacy } = objectOf(legal)
  const isOn = ({ key, unset }: (typeof AUTOMATIC_TEXTS)[number]) =>
    typeof stored[key] === 'boolean' ? stored[key] : unset
  return {
    toggles: Object.fromEntries(AUTOMATIC_TEXTS.map((text) => [text.key, isOn(text)])) as TextingChoices['toggles'],
    ownLegal: Boolean(terms || privacy),
    terms: String(terms ?? ''),
    privacy: String(privacy ?? ''),
  }
}

function columnsOf({ toggles, ownLegal, terms, privacy }: TextingChoices) {
  const kept = (text: string) => cut(text.trim(), LONGEST_LEGAL_TEXT)
  return {
    sms_toggles: toggles,
    legal_prefs: ownLegal ? { terms_text: kept(terms), privacy_text: kept(privacy) } : {},
  }
}

export type TextingEdit = ReturnType<typeof editChoices>

export const editChoices = (stored: TextingChoices) => new Changes(stored, { columns: columnsOf, inParts: true })
