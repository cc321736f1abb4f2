import { objectOf, textOf } from '../values/stored.ts'
import { fillPlaceholders } from '../values/text.ts'

/**
 * What staff text to customers about a job, such as "On my way": the usual wording, and what the business makes of it.
 * The back end adds when they arrive (backend/functions/send-sms.ts). Without texting the Team app opens the phone's own
 * messages with `onMyWayText` (src/shared/rules/messages/own-phone.ts).
 */

export interface TextTemplate {
  key: string
  name: string
  body: string
}

export const MAX_TEMPLATES = 10
const KEY_LENGTH = 24
export const NAME_LENGTH = 40
export const BODY_LENGTH = 500

export const ON_MY_WAY: TextTemplate = {
  key: 'omw',
  name: 'On my way',
  body: "Hi {first_name}, this is {business}. We're on our way to {address}.",
}

export const TEMPLATE_DEFAULTS: readonly TextTemplate[] = [
  ON_MY_WAY,
  {
    key: 'late',
    name: 'Running late',
    body: "Hi {first_name}, this is {business}. We're running a few minutes late — sorry! We'll be there soon.",
  },
  {
    key: 'done',
    name: 'Job done',
    body: 'Hi {first_name}, your {service} is done. Thank you for choosing {business}!',
  },
]

const PLACEHOLDER_NAMES = ['first_name', 'name', 'business', 'address', 'date', 'time', 'service', 'job_number']
export const PLACEHOLDERS: readonly string[] = PLACEHOLDER_NAMES.map((name) => `{${name}}`)

export function mergeTemplates(stored: unknown): TextTemplate[] {
  if (!Array.isArray(stored)) return TEMPLATE_DEFAULTS.map((template) => ({ ...template }))
  const kept = new Map<string, TextTemplate>()
  for (const entry of stored) {
    const from = objectOf(entry)
    const key = textOf(from.key, KEY_LENGTH)
    const name = textOf(from.name, NAME_LENGTH).trim()
    const body = textOf(from.body, BODY_LENGTH).trim()
    if (kept.size < MAX_TEMPLATES && key && !kept.has(key) && name && body) kept.set(key, { key, name, body })
  }
  const templates = [...kept.values()]
  if (!kept.has(ON_MY_WAY.key)) templates.unshift({ ...ON_MY_WAY })
  return templates.slice(0, MAX_TEMPLATES)
}

/** Stands for an empty value until what it leaves dangling is gone. A private character that no text holds. */
const GAP = '\uE000'
const GAPS_IN_A_ROW = /\uE000(?: ?\uE000)+/g
const GAP_WITH_LEFTOVERS = /(?: (?:to|at|on|for) \uE000)+(?=[.,!?])| \uE000(?=[ .,!?])| ?\uE000 ?/g

/** "See you at all day" */
const BEFORE_ALL_DAY = /\b(?:at|by|from|around) (?=all day\b)/gi

/**
 * The message that a template gives. An empty value takes the words with it that lead up to it: without an address,
 * "We're on our way to {address}." reads "We're on our way."
 */
export function fillTemplate(body: unknown, values?: Readonly<Record<string, unknown>> | null): string {
  const known = values ?? {}
  const filled = PLACEHOLDER_NAMES.map((name) => {
    const value = Object.hasOwn(known, name) ? String(known[name] ?? '').trim() : ''
    return [name, value || GAP]
  })
  return fillPlaceholders(textOf(body), Object.fromEntries(filled))
    .replace(BEFORE_ALL_DAY, '')
    .replace(GAPS_IN_A_ROW, GAP)
    .replace(GAP_WITH_LEFTOVERS, '')
    .trim()
}
