import { labelOf } from '../time/clock.ts'
import { firstLetters, joined } from '../values/text.ts'
import { AUTOMATIC_TEXTS, type AutomaticText } from './automatic.ts'

/**
 * Conversations of the message center. One key names each: a customer's id, the number of somebody who is no customer,
 * or `t:` with the ids of two team members.
 */

const TEAM = 't:'

export const isTeamKey = (key: string) => key.startsWith(TEAM)
/** Numbers come in many forms: services write from short ones. */
export const isNumberKey = (key: string) => !isTeamKey(key) && !/^[\da-f]{8}-/.test(key)

/** The same key whoever of the two begins. */
export const teamKey = (one: string, other: string) => TEAM + [one, other].sort().join(':')

export function membersOf(key: string): [string, string] {
  const [, first = '', second = ''] = key.split(':')
  return [first, second]
}

/** Further texts that nobody in particular sends. */
const OTHERS = { past_due: 'Past due reminder', campaign: 'Campaign', test: 'Test' }
/** What somebody sends, and what the conversation calls it. */
const BY_PERSON = {
  manual_reply: '',
  on_my_way: 'On my way',
  ready_for_pickup: '',
  invoice_link: 'Invoice',
  estimate_link: '',
}

/** What a text is stored as. */
export type TextAction = AutomaticText | keyof typeof OTHERS | keyof typeof BY_PERSON

const AUTOMATIC = new Map([...AUTOMATIC_TEXTS.map(({ key, name }) => [key, name] as const), ...Object.entries(OTHERS)])
const PERSONAL = new Map(Object.entries(BY_PERSON))

export const isAutomatic = (action: string | null) => AUTOMATIC.has(action ?? '')

/** Who stands above a text of the business. */
export function senderLabel(action: string | null, name: string): string {
  const what = action ?? ''
  if (isAutomatic(action)) return `Automatic · ${AUTOMATIC.get(what)}`
  return joined([name, PERSONAL.get(what)])
}

/** The rest of what stands in a message box, once what was sent has left it. */
export const withoutSent = (typed: string, sent: string) => (typed.startsWith(sent) ? typed.slice(sent.length) : typed)

const COLOURS = ['#1f6feb', '#0f9d58', '#e8710a', '#8e44ad', '#d93025', '#00897b', '#5c6bc0', '#c2185b']

/** What stands for a name in a small circle; a number has no letters. */
export const nameLetters = (name: string) => (/\p{L}/u.test(name) ? firstLetters(name) : '#')

/** One name always has the same colour. */
export function nameColour(name: string): string {
  let sum = 0
  for (let at = 0; at < name.length; at++) sum = (Math.imul(sum, 31) + name.charCodeAt(at)) >>> 0
  return COLOURS[sum % COLOURS.length]!
}

/** "9:05 AM" today, "3/7/25, 9:05 AM" before. */
export function messageTime(instant: string, now = new Date()): string {
  const at = new Date(instant)
  const time = labelOf(at.getHours() * 60 + at.getMinutes())
  if (at.toDateString() === now.toDateString()) return time
  return `${at.getMonth() + 1}/${at.getDate()}/${String(at.getFullYear()).slice(-2)}, ${time}`
}

export interface TextPart {
  text: string
  isLink: boolean
}

export function linksIn(text: string): TextPart[] {
  return text
    .split(/(https?:\/\/\S+)/)
    .map((part, index) => ({ text: part, isLink: index % 2 === 1 }))
    .filter((part) => part.text)
}
