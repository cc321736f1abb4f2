import { round2 } from '../../../src/shared/rules/values/cents.ts'
import { objectOf } from '../../../src/shared/rules/values/stored.ts'
import { isMailAddress } from '../../../src/shared/rules/values/text.ts'
import { type Call, Refusal } from '../call.ts'

/** Reading of request bodies, which anybody may send. */

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

export const dataOf = (call: Call) => objectOf(call.body.data)

/** A text without outer blanks; numbers count as text, anything else is empty. */
export function text(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
}

/** The id of a row; whatever can't be one names no row. */
export function id(value: unknown): string {
  if (typeof value !== 'string' || !UUID.test(value)) throw new Refusal(404, 'Not found.')
  return value.toLowerCase()
}

/** Dollars rounded to cents, or null for anything that is no amount. */
export function dollars(value: unknown): number | null {
  const amount = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof amount === 'number' && Number.isFinite(amount) ? round2(amount) : null
}

export function mailAddress(value: unknown): string {
  const address = text(value)
  if (!isMailAddress(address)) throw new Refusal(400, 'Enter a valid email address.')
  return address
}

/** Mail programs make links of these. */
const LINK =
  /\b(?:[a-z][a-z\d+.-]*:\/\/|www\.)\S+|\b(?:[\w-]+\.)+[a-z]{2,}\/\S*|\b(?:[\w.+-]+@)?(?:[\w-]+\.)+(?:com|net|org|info|biz|io|co|us|uk|eu|de|ru|cn|app|dev|shop|store|site|online|xyz|link|page|click|top|me|ly)\b(?:[:?#]\S*)?/gi

/** For words that a stranger, or somebody with few rights, puts into a mail of the business. */
export function withoutLinks<Value>(value: Value): Value {
  if (typeof value === 'string') return value.replace(LINK, '').trim() as Value
  if (Array.isArray(value)) return value.map(withoutLinks) as Value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, part]) => [name, withoutLinks(part)])) as Value
}

/** Runs the action that the body names. */
export function byAction<Answer>(actions: Record<string, (call: Call) => Promise<Answer>>) {
  return (call: Call): Promise<Answer> => {
    const name = text(call.body.action)
    const action = Object.hasOwn(actions, name) ? actions[name] : undefined
    if (!action) throw new Refusal(400, 'There is no such action.')
    return action(call)
  }
}
