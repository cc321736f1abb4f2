/** What a line of the activity log is about, and how it reads for those who may not see prices. */

const CANCELED_END = /cancell?ed$/
const JOB_CANCELED = /^job cancel/

/** A status line names the old status, an arrow and the new one: only the new one tells what happened. */
function isCancellation(message: string): boolean {
  if (message.startsWith('status changed')) return message.slice(message.lastIndexOf('→') + 1).includes('cancel')
  return CANCELED_END.test(message) || JOB_CANCELED.test(message)
}

const WORDS: [action: string, words: string[]][] = [
  ['refund', ['refund']],
  ['payment', ['payment', 'deposit']],
  ['invoice', ['invoice', 'receipt']],
  ['status', ['status changed']],
  ['created', ['created']],
]

export function jobActivityAction(message: string): string {
  const text = message.toLowerCase().trim()
  if (text.startsWith('refund')) return 'refund'
  if (isCancellation(text)) return 'canceled'
  return WORDS.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? 'updated'
}

/** Amounts in any of the business's formats, a blank between the thousands included. */
const AMOUNT = /[-−]?\$\s?(?:\d{1,3}(?:[ \u00a0]\d{3})+(?!\d)(?:[.,]\d+)?|[\d.,]*\d)/g

export function maskAmounts(message: string): string {
  return message.replace(AMOUNT, () => '$••••')
}

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/

/** Sets amounts apart from the names beside them: one written from right to left would turn them around. */
export function setAmountsApart(message: string): string {
  return RIGHT_TO_LEFT.test(message) ? message.replace(AMOUNT, '\u2066$&\u2069') : message
}

export type ActivityTone = 'good' | 'bad' | 'warn' | 'info'

const BADGES = new Map<string, { badge: string; tone: ActivityTone }>([
  ['canceled', { badge: 'Canceled', tone: 'bad' }],
  ['deleted', { badge: 'Deleted', tone: 'bad' }],
  ['disabled', { badge: 'Disabled', tone: 'bad' }],
  ['dismissed', { badge: 'Dismissed', tone: 'bad' }],
  ['refund', { badge: 'Refund', tone: 'warn' }],
  ['payment', { badge: 'Payment', tone: 'good' }],
  ['created', { badge: 'Created', tone: 'good' }],
  ['converted', { badge: 'Converted', tone: 'good' }],
  ['enabled', { badge: 'Enabled', tone: 'good' }],
  ['invoice', { badge: 'Invoice', tone: 'info' }],
  ['status', { badge: 'Status', tone: 'info' }],
  ['saved', { badge: 'Saved', tone: 'info' }],
])

export function activityBadge(action: string | null | undefined): { badge: string; tone: ActivityTone } {
  return BADGES.get(action ?? '') ?? { badge: 'Updated', tone: 'info' }
}
