/*
 * Turns loosely typed input into reminder preferences, and reminder rows into one readable line.
 * Stored values and typed forms go through the same limits but fail differently: `merge` silently
 * falls back field by field, while `build` withholds the whole result and says what is wrong.
 * `summary` sorts the rows newest first, and its helpers rely on that order when they take the
 * first row of a group as the latest. Nothing here keeps state between calls.
 */
import { type WholeLimits, wholeProblem } from '../values/limits.ts'
import { compareText, cut } from '../values/text.ts'

/**
 * Past-due reminders: the business's preferences and the one-line history of an invoice's reminders. The hosted service,
 * which isn't here, sends them.
 * Decided in the database, too: `set_past_due_prefs` in backend/schema/procedures/preferences.sql.
 */

export type ReminderChannel = 'email' | 'sms' | 'both'

export interface PastDuePrefs {
  enabled: boolean
  /** Days after the due day until the first reminder. */
  first_after_days: number
  every_days: number
  max_sends: number
  channel: ReminderChannel
}

/**
 * `merge` starts from a copy of these, and `build` borrows them as placeholders for wrong fields.
 */
export const DEFAULTS: Readonly<PastDuePrefs> = {
  enabled: false,
  first_after_days: 1,
  every_days: 7,
  max_sends: 3,
  channel: 'email',
}

/**
 * Both ends are included. `satisfies` checks the entries yet keeps the exact keys, so `LimitedKey`
 * covers just the fields listed here; a new numeric preference needs an entry to be checked.
 */
const LIMITS = {
  first_after_days: { least: 0, most: 90, problem: 'Enter whole days from 0 to 90.' },
  every_days: { least: 1, most: 90, problem: 'Enter whole days from 1 to 90.' },
  max_sends: { least: 1, most: 10 },
} satisfies Partial<Record<keyof PastDuePrefs, WholeLimits>>

type LimitedKey = keyof typeof LIMITS
const LIMITED_KEYS = Object.keys(LIMITS) as LimitedKey[]

const isChannel = (value: unknown): value is ReminderChannel => value === 'email' || value === 'sms' || value === 'both'

/**
 * Number.isInteger refuses text, NaN and fractions, so the casts after it hold.
 */
function isAllowed(key: LimitedKey, value: unknown): value is number {
  const { least, most } = LIMITS[key]
  return Number.isInteger(value) && (value as number) >= least && (value as number) <= most
}

/** The stored preferences over the defaults; what is damaged or out of bounds falls back. */
export function merge(stored: unknown): PastDuePrefs {
  const prefs = { ...DEFAULTS }
  // An array is an 'object' to typeof too, so it needs a test of its own.
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return prefs
  const given = stored as Record<string, unknown>
  if (typeof given.enabled === 'boolean') prefs.enabled = given.enabled
  if (isChannel(given.channel)) prefs.channel = given.channel
  for (const key of LIMITED_KEYS) {
    const value = given[key]
    // Each field stands alone: { every_days: 14, max_sends: 12 } gives 14 days and the default 3
    // sends.
    if (isAllowed(key, value)) prefs[key] = value
  }
  return prefs
}

export interface PastDueForm {
  enabled?: unknown
  channel?: unknown
  first_after_days?: string | null
  every_days?: string | null
  max_sends?: string | null
}

/**
 * `prefs` is null exactly when `errors` has an entry.
 */
export interface PastDueFormResult {
  prefs: PastDuePrefs | null
  errors: Partial<Record<LimitedKey, string>>
}

/** The preference form as typed: the preferences to save, or a message per wrong field. */
export function build(form: PastDueForm): PastDueFormResult {
  const errors: PastDueFormResult['errors'] = {}
  // Notes a problem in `errors` as a side effect, so all reads must come before the check in the
  // return. The default given for a wrong field never gets out, since `prefs` is then null.
  const read = (key: LimitedKey): number => {
    const typed = form[key] ?? ''
    const problem = wholeProblem(typed, LIMITS[key])
    if (problem) errors[key] = problem
    return problem ? DEFAULTS[key] : Number(typed)
  }
  const prefs: PastDuePrefs = {
    enabled: form.enabled === true,
    first_after_days: read('first_after_days'),
    every_days: read('every_days'),
    max_sends: read('max_sends'),
    channel: isChannel(form.channel) ? form.channel : 'email',
  }
  return { prefs: Object.keys(errors).length === 0 ? prefs : null, errors }
}

export interface InvoiceReminder {
  n?: number | null
  channel?: string | null
  status?: string | null
  /**
   * Reasons separated by semicolons, each with or without its channel in front: "email: no email;
   * sms: not connected".
   */
  detail?: string | null
  created_at?: string | null
}

interface Reason {
  /** The channel that did not go out; null for a general reason. */
  channel: 'email' | 'sms' | null
  text: string
}

const CHANNEL_WORDS = { email: 'email', sms: 'text' } as const

/**
 * "sms :  no   phone;" gives one reason, { channel: 'sms', text: 'no   phone' }: the empty part
 * after the semicolon is dropped, and the inner blanks are left to `wordingOf`.
 */
function reasonsOf(reminder: InvoiceReminder): Reason[] {
  return (reminder.detail ?? '')
    .split(';')
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => {
      // The `s` flag lets a reason run over line breaks. Without a match the channel is undefined,
      // and the whole part becomes a general reason.
      const [, channel, text] = /^(email|sms)\s*:\s*(.*)$/s.exec(part) ?? []
      return channel === 'email' || channel === 'sms' ? { channel, text: text ?? '' } : { channel: null, text: part }
    })
}

/**
 * Puts the channel in front unless the text already hints at it: "not connected" for sms becomes
 * "text not connected", while "no email" stays as it is.
 */
function wordingOf({ channel, text }: Reason): string {
  const selfExplaining = channel === null || /email|text|phone|contact/i.test(text)
  const wording = (selfExplaining ? text : `${CHANNEL_WORDS[channel]} ${text}`).replace(/\s+/g, ' ').trim()
  // 79 characters and the ellipsis make 80 at most.
  return wording.length > 80 ? `${cut(wording, 79)}…` : wording
}

const reasonText = (reminder: InvoiceReminder) => reasonsOf(reminder).map(wordingOf).join(', ')

/** " by email", and in brackets the channel that the reminder was meant to go by as well. */
function sentBy(reminder: InvoiceReminder): string {
  const planned = (['email', 'sms'] as const).filter(
    (channel) => reminder.channel === channel || reminder.channel === 'both',
  )
  const reasons = reasonsOf(reminder)
  const reached = planned.filter((channel) => !reasons.some((reason) => reason.channel === channel))
  // A sent reminder with a reason against every planned channel still names those channels: by
  // email with "email: bounced" reads " by email", and the reason is left out.
  const used = reached.length > 0 ? reached : planned
  // For 'both' with "sms: not connected", email is used and this gives "text not sent: text not
  // connected".
  const missed = reasons.flatMap((reason) =>
    reason.channel !== null && !used.includes(reason.channel)
      ? [`${CHANNEL_WORDS[reason.channel]} not sent: ${wordingOf(reason)}`]
      : [],
  )
  const by = used.map((channel) => CHANNEL_WORDS[channel]).join(' and ')
  return `${by && ` by ${by}`}${missed.length > 0 ? ` (${missed.join(', ')})` : ''}`
}

/**
 * Expects the group newest first. If the newest has no reason, none is shown, even if older ones
 * have some. The leading blank lets the caller join groups without a separator, and an empty group
 * adds nothing.
 */
function groupText(group: InvoiceReminder[], word: string): string {
  const newest = group[0]
  if (!newest) return ''
  const reason = reasonText(newest)
  const start = ` ${group.length} ${word}`
  if (!reason) return `${start}.`
  return group.every((reminder) => reasonText(reminder) === reason)
    ? `${start}: ${reason}.`
    : `${start} (latest: ${reason}).`
}

/**
 * Rows of the same time are ordered by `n`, a missing one counting as 0.
 */
function newestFirst(a: InvoiceReminder, b: InvoiceReminder): number {
  return compareText(b.created_at, a.created_at) || (b.n ?? 0) - (a.n ?? 0)
}

/** One line about an invoice's reminders, such as "Reminders: 2 sent, last Nov 30 by email. 1 skipped: no email." */
export function summary(
  reminders: readonly InvoiceReminder[] | null | undefined,
  formatDate: (createdAt: string) => string,
): string {
  // `filter` makes a new array, so sorting leaves the caller's list as it was. Rows without a
  // status are dropped here.
  const known = (reminders ?? []).filter((reminder) => reminder.status).sort(newestFirst)
  if (known.length === 0) return ''
  // Keeps the sorted order, so the first of each group is its newest. A status other than the four
  // asked for below is not counted in the line.
  const having = (status: string) => known.filter((reminder) => reminder.status === status)
  const sent = having('sent')
  const newest = sent[0]
  const start = newest
    ? `${sent.length} sent, last ${formatDate(newest.created_at ?? '')}${sentBy(newest)}.`
    : 'none sent.'
  const groups = [
    groupText(having('skipped'), 'skipped'),
    groupText(having('failed'), 'failed'),
    groupText(having('claimed'), 'in progress'),
  ]
  return `Reminders: ${start}${groups.join('')}`
}
