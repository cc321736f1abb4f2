import { firstName } from '../values/person-names.ts'

/** Calls and texts that staff make with their phone's own apps. What the system sends itself is filled in text-templates.ts. */

type Text = string | null | undefined

export function onMyWayText(job: { customer?: { name?: Text } | null; address?: Text }, businessName: Text): string {
  const name = firstName(job.customer?.name)
  const who = businessName?.trim() || 'your detailer'
  const address = job.address?.trim()
  return `Hi${name && ` ${name}`}, this is ${who}. We're on our way${address ? ` to ${address}` : ''}.`
}

export function telHref(phone: Text): string | null {
  const number = dialled(phone)
  return number ? `tel:${number}` : null
}

/** `?&body=` is the one form that both iOS and Android read. */
export function smsHref(phone: Text, body?: Text): string | null {
  const number = dialled(phone)
  if (!number) return null
  return `sms:${number}${body ? `?&body=${encodeURIComponent(body)}` : ''}`
}

/** An extension is asked for once somebody answers. */
const EXTENSION = /(?:\p{L}+\.?|[#,;])[\s:]*\d{1,6}\s*$/u

function dialled(phone: Text): string {
  return (phone ?? '').replace(EXTENSION, '').replace(/[^\d+]/g, '')
}
