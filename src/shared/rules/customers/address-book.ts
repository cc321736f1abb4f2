import { formatPhoneUS } from '../values/phone.ts'
import { listOf, objectOf, textOf } from '../values/stored.ts'

/**
 * A customer's addresses, phones and mails. Each kind is a stored list of labelled entries; its first one also stands in
 * a column of its own, which everything that needs just one reads. Entries are known by their text.
 */

export type BookKind = 'address' | 'phone' | 'email'

const STORED = {
  address: { list: 'addresses', text: 'address' },
  phone: { list: 'phones', text: 'number' },
  email: { list: 'emails', text: 'email' },
} as const

/** The first one is what an entry without a label counts as in a form. */
export const LABELS: Record<BookKind, readonly [string, ...string[]]> = {
  address: ['Home', 'Work', 'Other'],
  phone: ['Mobile', 'Home', 'Work', 'Other'],
  email: ['Home', 'Work', 'Other'],
}

export interface BookRow {
  address?: string | null
  phone?: string | null
  email?: string | null
  addresses?: unknown
  phones?: unknown
  emails?: unknown
}

/** Whatever else is stored with an entry stays with it. */
export interface Entry {
  text: string
  label: string
  notes?: string | null
  isDefault?: boolean
  /** What the map service or a person knows of the address; it belongs to this text and to no other. */
  place_id?: string | null
  lat?: number | null
  lng?: number | null
  street?: string | null
  city?: string | null
  state?: string | null
  zip?: string | null
}

const PLACE = ['place_id', 'lat', 'lng', 'street', 'city', 'state', 'zip'] as const

/**
 * The entries, the one of the own column first. That column may have been corrected where the list is not known: a phone
 * or mail then replaces the first entry, while an address joins the others.
 */
export function entriesOf(kind: BookKind, row: BookRow): Entry[] {
  const entries = listOf(row[STORED[kind].list]).flatMap((stored) => entryFrom(kind, stored))
  const text = row[kind]
  if (!text?.trim()) return entries
  const at = indexOf(kind, entries, text)
  const [first, ...others] = entries
  if (at >= 0) return at ? [...entries.slice(at, at + 1), ...without(entries, at)] : entries
  return first && kind !== 'address' ? [{ ...first, text }, ...others] : [{ text, label: '' }, ...entries]
}

export function defaultAddress(entries: readonly Entry[]): Entry | undefined {
  return entries.find((entry) => entry.isDefault) ?? entries[0]
}

export const addressOf = (row: BookRow): string => defaultAddress(entriesOf('address', row))?.text ?? ''

/** What a new job stores of its place: nothing as long as that is the customer's own address, which it follows. */
export function serviceAddressFor(row: BookRow, address = addressOf(row)): string | null {
  const place = address.trim()
  return place === (row.address ?? '').trim() ? null : place || null
}

export interface EntryChange {
  /** The texts under which it may be stored: the first one, and those that earlier tries gave it. None for a new one. */
  was: readonly string[]
  /** What changes in it; null removes it. */
  to: Partial<Entry> | null
}

/**
 * The columns to write after a change of one entry, none when it changes nothing. It applies to the row as it is now: what
 * was changed elsewhere meanwhile stays.
 */
export function changedBook(kind: BookKind, row: BookRow, { was, to }: EntryChange): BookRow {
  const before = entriesOf(kind, row)
  const at = [...was, to?.text].reduce((found, text) => (found < 0 ? indexOf(kind, before, text) : found), -1)
  const others = before.map((entry) => (to?.isDefault && entry.isDefault ? { ...entry, isDefault: false } : entry))
  const changed = to && changedEntry(kind, before[at] ?? { text: was[0] ?? '', label: '' }, to)
  const after = !changed ? without(others, at) : at < 0 ? [...others, changed] : others.with(at, changed)
  const columns = bookColumns(kind, after)
  return saying(columns) === saying(bookColumns(kind, before)) ? {} : columns
}

/** Another text is another place. */
export function changedEntry(kind: BookKind, entry: Entry, to: Partial<Entry>): Entry {
  if (to.text === undefined || isSame(kind, entry.text, to.text)) return { ...entry, ...to, text: entry.text }
  const noPlace = Object.fromEntries(PLACE.map((key) => [key, undefined]))
  return { ...entry, ...noPlace, ...to, text: cleaned(kind, to.text) }
}

/** How entries are stored. Blank ones are left out, and of two with the same text one stays. */
export function bookColumns(kind: BookKind, entries: readonly Entry[]): BookRow {
  const { list, text: key } = STORED[kind]
  const stored = distinct(kind, entries)
  return {
    [list]: stored.map(({ text, label, ...more }) => ({ ...more, label: label || null, [key]: text })),
    [kind]: stored[0]?.text ?? null,
  }
}

export function distinct(kind: BookKind, entries: readonly Entry[]): Entry[] {
  const known = new Map<string, Entry>()
  for (const entry of entries) {
    const text = cleaned(kind, entry.text)
    if (text) known.set(text, { ...entry, ...filled(known.get(text)) })
  }
  return [...known.values()]
}

const filled = (entry: Entry | undefined) =>
  Object.fromEntries(Object.entries(entry ?? {}).filter(([, value]) => value))

/** A blank value and a missing one say the same. */
const saying = (columns: BookRow) => JSON.stringify(columns, (_, value) => value || undefined)

function entryFrom(kind: BookKind, stored: unknown): Entry[] {
  const { [STORED[kind].text]: text, ...more } = objectOf(stored)
  return textOf(text).trim() ? [{ ...more, text: textOf(text), label: textOf(more.label) }] : []
}

function indexOf(kind: BookKind, entries: readonly Entry[], text: string | undefined): number {
  return entries.findIndex((entry) => isSame(kind, entry.text, text))
}

const isSame = (kind: BookKind, a: string | undefined, b: string | undefined) => cleaned(kind, a) === cleaned(kind, b)

/** As it is stored. */
export function cleaned(kind: BookKind, text: string | undefined): string {
  return kind === 'phone' ? formatPhoneUS(text) : (text ?? '').trim()
}

function without(entries: Entry[], at: number): Entry[] {
  return at < 0 ? entries : entries.filter((_, index) => index !== at)
}
