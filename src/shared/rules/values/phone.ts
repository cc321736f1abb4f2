import { digits } from './text.ts'

/**
 * How phone numbers are written, compared and texted. The form that texts need is decided in the database, too:
 * `app.e164` in backend/schema/procedures/messages.sql.
 */

/** The number as texts need it, or null when it cannot be texted (only country code 1 can). */
export function toE164(raw: unknown): string | null {
  const found = String(raw ?? '').replace(/[^\d+]/g, '')
  if (/^\d{10}$/.test(found)) return `+1${found}`
  return /^\+?1\d{10}$/.test(found) ? `+${digits(found)}` : null
}

/** For comparing numbers: with or without this country's code they are the same. */
export const phoneDigits = (phone: string | null | undefined) => digits(phone).replace(/^1(?=\d{10}$)/, '')

/** "(555) 010-0199" for a number of this country; foreign numbers and extensions stay as they were typed. */
export function formatPhoneUS(phone: unknown): string {
  const text = String(phone ?? '').trim()
  // Numbers that were copied may begin with a mark that nobody sees.
  const foreign = /^\+(?!1)/.test(text.replace(/[^\d+]/g, ''))
  const number = phoneDigits(text)
  if (foreign || number.length !== 10 || /\p{L}/u.test(text)) return text
  return `(${number.slice(0, 3)}) ${number.slice(3, 6)}-${number.slice(6)}`
}
