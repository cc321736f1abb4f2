/** Text helpers that several rules share. */

const NOT_ASCII = /[\u0080-\uffff]/

/** Lower case without accents and outer blanks, so that "José" and "jose" compare equal. */
export function fold(value: unknown): string {
  const lower = String(value ?? '').toLowerCase()
  // Lists fold thousands of texts at every keystroke, and few of them have anything to decompose.
  const plain = NOT_ASCII.test(lower) ? lower.normalize('NFD').replace(/[\u0300-\u036f]/g, '') : lower
  return plain.trim()
}

export function digits(value: unknown): string {
  return String(value ?? '').replace(/\D/g, '')
}

/** A web address as others are put behind it. */
export const withoutSlash = (address: string) => address.trim().replace(/\/+$/, '')

const MAIL = /^[^\s@<>",;]+@[^\s@<>"',;]+\.[^\s@<>"',;]+$/

export const isMailAddress = (text: string) => MAIL.test(text.trim())

/** What a form says at an address. One that was `stored` before keeps nobody from changing the rest. */
export const mailFault = (typed: string, stored?: string | null) =>
  !typed.trim() || typed.trim() === stored?.trim() || isMailAddress(typed) ? '' : "That email doesn't look right."

/** The first letters of the first words, in capitals. A bracket before a word is none. */
export function firstLetters(name: unknown, words = 2): string {
  return String(name ?? '')
    .trim()
    .split(/\s+/)
    .slice(0, words)
    .map((word) => /[\p{L}\p{N}]/u.exec(word)?.[0] ?? [...word][0] ?? '')
    .join('')
    .toUpperCase()
}

/** The beginning of a text, without a letter or picture that was cut through: half of one can neither be drawn nor sent. */
export function cut(text: string, most: number): string {
  if (text.length <= most) return text
  let end = 0
  for (const { index, segment } of new Intl.Segmenter().segment(text)) {
    if (index + segment.length > most) break
    end = index + segment.length
  }
  return text.slice(0, end)
}

/**
 * One CSV cell: signs that begin a formula are disarmed, separators are quoted. Some programs take a tab or a semicolon for
 * the end of a cell.
 */
export function csvCell(value: unknown): string {
  const text = String(value ?? '')
  const safe = text.replace(/(^|[\t;\r\n]) *(?=[=+\-@])/g, "$&'")
  return /[",;\t\r\n]/.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe
}

/**
 * Codes that people read aloud and type: no 0/O and no 1/I.
 * The database makes them: `app.random_code` in backend/schema/tables/00-base.sql.
 */
export const CODE_ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/**
 * Fills every `{name}` in one pass. A value that itself holds braces or `$&` stays text, and only names that the
 * table itself has count, so `{constructor}` is left as written.
 */
export function fillPlaceholders(template: string, values: Readonly<Record<string, unknown>>): string {
  return template.replace(/\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(values, name) ? String(values[name] ?? '') : whole,
  )
}

/** Those of the parts that are there, in one line. */
export const joined = (parts: readonly unknown[], between = ' · ') => parts.filter(Boolean).join(between)

/** "1 job", "3 jobs" */
export const counted = (count: number, one: string, many = `${one}s`) => `${count} ${count === 1 ? one : many}`

/** Sorts by character codes, as days, instants and ids are compared; a missing value comes first. */
export function compareText(a: string | null | undefined, b: string | null | undefined): number {
  const [first, second] = [a ?? '', b ?? '']
  return first < second ? -1 : first > second ? 1 : 0
}

/** Rows in the order in which they were made. */
export const byCreation = (a: { created_at: string; id: string }, b: { created_at: string; id: string }) =>
  compareText(a.created_at, b.created_at) || compareText(a.id, b.id)
