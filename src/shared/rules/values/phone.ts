import { digits } from './text.ts'

/**
 * How phone numbers are written, compared and texted. The database decides what a number is, too: `app.phone_key` and
 * `app.e164` in backend/schema/procedures/customer-phones.sql.
 */

/** The same for one number however it is written; null for what is none. */
export function phoneKey(raw: unknown): string | null {
  const found = String(raw ?? '').replace(/[^\d+]/g, '')
  if (/^\d{10}$/.test(found)) return `+1${found}`
  if (/^\+?1\d{10}$/.test(found)) return `+${digits(found)}`
  // With another country's code, however many digits follow.
  return /^\+[2-9]\d{6,14}$/.test(found) ? found : null
}

/** The number as texts need it, or null when it cannot be texted (only country code 1 can). */
export function toE164(raw: unknown): string | null {
  const number = phoneKey(raw)
  return number?.startsWith('+1') ? number : null
}

/** Why the business can't text a number, for the page; null when it can. */
export function whyNotTexted(phone: unknown): string | null {
  if (toE164(phone)) return null
  if (phoneKey(phone)) return 'Only US and Canadian numbers can be texted.'
  return String(phone ?? '').trim() ? 'This number can’t be texted.' : 'There is no number to text.'
}

/** What a number is searched by: with or without this country's code it is the same. */
export const phoneDigits = (phone: string | null | undefined) => digits(phone).replace(/^1(?=\d{10}$)/, '')

/** "(555) 010-0199" for a number of this country; foreign numbers and extensions stay as they were typed. */
export function formatPhoneUS(phone: unknown): string {
  // Numbers that were copied may begin with a mark that nobody sees.
  const text = String(phone ?? '')
    .replace(/\p{Cf}/gu, '')
    .trim()
  const foreign = /^\+(?!1)/.test(text.replace(/[^\d+]/g, ''))
  const number = phoneDigits(text)
  if (foreign || number.length !== 10 || /\p{L}/u.test(text)) return text
  return `(${number.slice(0, 3)}) ${number.slice(3, 6)}-${number.slice(6)}`
}
