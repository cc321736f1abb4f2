import { objectOf } from '../values/stored.ts'

/**
 * The mails and texts that go out by themselves. Under its key the business's choice is stored (`email_toggles` and
 * `sms_toggles`) and sent texts say what they are; the sender asks `mailChoices` and `textChoices`.
 * When reminders and thank-yous go out, and to whom, the hosted service decides, which isn't here.
 * Reminders of past due invoices have choices of their own: src/shared/rules/invoices/past-due-reminders.ts.
 */

interface Automatic {
  key: string
  /** At its switch in Preferences. */
  label: string
  /** Whether it goes out as long as the business chose nothing. */
  unset: boolean
}

export const AUTOMATIC_MAILS = [
  { key: 'booking_confirmation', label: 'Booking confirmation to customer', unset: true },
  { key: 'job_confirmed', label: 'Job confirmed to customer', unset: true },
  { key: 'reminder_24h', label: 'Reminder about 24 hours before (sent automatically)', unset: true },
  { key: 'job_completed', label: 'Thank-you with review link after the job (sent automatically)', unset: true },
  { key: 'internal_notification', label: 'Internal notification on new booking', unset: true },
] as const satisfies readonly Automatic[]

export const AUTOMATIC_TEXTS = [
  {
    key: 'booking_confirmation',
    name: 'Booking confirmation',
    label: 'Booking confirmation (paid online bookings)',
    unset: false,
  },
  { key: 'payment_receipt', name: 'Receipt', label: 'Payment receipt (invoice paid online)', unset: false },
  { key: 'reminder_24h', name: '24-hour reminder', label: 'Reminder about 24 hours before the job', unset: true },
  {
    key: 'review_request',
    name: 'Review request',
    label: 'Thank-you with your Google review link after the job',
    unset: true,
  },
] as const satisfies readonly (Automatic & {
  /** In the conversation. */
  name: string
})[]

export type AutomaticMail = (typeof AUTOMATIC_MAILS)[number]['key']
export type AutomaticText = (typeof AUTOMATIC_TEXTS)[number]['key']

export const mailChoices = (stored: unknown) => choices<AutomaticMail>(AUTOMATIC_MAILS, stored)
export const textChoices = (stored: unknown) => choices<AutomaticText>(AUTOMATIC_TEXTS, stored)

function choices<Key extends string>(all: readonly (Automatic & { key: Key })[], stored: unknown) {
  const chosen = objectOf(stored)
  const isOn = ({ key, unset }: Automatic) => (typeof chosen[key] === 'boolean' ? chosen[key] : unset)
  return Object.fromEntries(all.map((message) => [message.key, isOn(message)])) as Record<Key, boolean>
}
