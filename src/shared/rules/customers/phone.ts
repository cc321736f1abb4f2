import { displayPhone } from '../messages/sms.ts'
import { digits } from '../values/text.ts'

/** For comparing numbers: with or without this country's code they are the same. */
export const phoneDigits = (phone: string | null | undefined) => digits(phone).replace(/^1(?=\d{10}$)/, '')

/** "(555) 010-0199" for a number of this country; foreign numbers and extensions stay as they were typed. */
export function formatPhoneUS(phone: string | null | undefined): string {
  const text = (phone ?? '').trim()
  const foreign = /^\+(?!1)/.test(text)
  const number = phoneDigits(text)
  return foreign || number.length !== 10 || /\p{L}/u.test(text) ? text : displayPhone(number)
}
