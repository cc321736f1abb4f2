import { formatPhoneUS } from './customer-key.ts'
import { listOf, objectOf, textOf } from './stored.ts'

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

export interface EntryChange {
  /** The text that the entry had; none for a new one. */
  was?: string
  /** What changes in it; null removes it. */
  to: Partial<Entry> | null
}

/**
 * The columns to write after changes of a list, none when they change nothing. They apply to the row as it is now: what
 * was changed elsewhere meanwhile stays.
 */
export function changedBook(kind: BookKind, row: BookRow, changes: readonly EntryChange[]): BookRow {
  const before = entriesOf(kind, row)
  const after = changes.reduce((entries, change) => applied(kind, entries, change), before)
  if (after.length === before.length && after.every((entry, at) => entry === before[at])) return {}
  const { list, text: key } = STORED[kind]
  return {
    [list]: after.map(({ text, label, ...more }) => ({ ...more, label: label || null, [key]: text })),
    [kind]: after[0]?.text ?? null,
  }
}

/** A row of a form with the entry's text when the form opened; a new row has none. */
export type FormEntry = Partial<Entry> & { was?: string }

/** What somebody changed in a form. Emptied rows count as removed. */
export function changesIn(kind: BookKind, opened: readonly Entry[], rows: readonly FormEntry[]): EntryChange[] {
  const filled = rows.filter(({ text }) => text?.trim())
  const removed = opened.filter((entry) => !filled.some(({ was }) => was === entry.text))
  const changed = filled.flatMap(({ was, ...row }): EntryChange[] => {
    const old = opened.find((entry) => entry.text === was)
    if (!old) return [{ to: row }]
    const to = difference(kind, old, row)
    return Object.keys(to).length ? [{ was, to }] : []
  })
  return [...removed.map(({ text }) => ({ was: text, to: null })), ...changed]
}

function difference(kind: BookKind, old: Entry, row: Partial<Entry>): Partial<Entry> {
  const known: Entry = { ...old, label: old.label || LABELS[kind][0] }
  const changed = Object.entries(row).filter(([key, value]) => {
    if (key === 'text') return !isSame(kind, old.text, row.text)
    return value !== undefined && !isEqual(value, known[key as keyof Entry])
  })
  return Object.fromEntries(changed)
}

function applied(kind: BookKind, entries: Entry[], { was, to }: EntryChange): Entry[] {
  const old = indexOf(kind, entries, was)
  const text = cleaned(kind, to?.text ?? was)
  if (!to || !text) return without(entries, old)

  // Where another entry has the new text already, the two become one.
  const same = indexOf(kind, entries, text)
  const at = old < 0 ? same : old
  const before = entries[at]
  const entry: Entry = {
    label: '',
    ...before,
    ...Object.fromEntries(PLACE.map((key) => [key, entries[same]?.[key]])),
    ...(entries[same]?.isDefault && { isDefault: true }),
    ...to,
    text: entries[same]?.text ?? text,
  }
  if (before && same === at && keysOf(entry).every((key) => isEqual(entry[key], before[key]))) return entries

  const others = entries.map((each) => (to.isDefault && each.isDefault ? { ...each, isDefault: false } : each))
  if (at < 0) return [...others, entry]
  others[at] = entry
  return same === at ? others : without(others, same)
}

function entryFrom(kind: BookKind, stored: unknown): Entry[] {
  const { [STORED[kind].text]: text, ...more } = objectOf(stored)
  return textOf(text).trim() ? [{ ...more, text: textOf(text), label: textOf(more.label) }] : []
}

const keysOf = (entry: Entry) => Object.keys(entry) as (keyof Entry)[]

/** A blank value and a missing one say the same. */
const isEqual = (a: unknown, b: unknown) => (a || null) === (b || null)

function indexOf(kind: BookKind, entries: readonly Entry[], text: string | undefined): number {
  return entries.findIndex((entry) => isSame(kind, entry.text, text))
}

const isSame = (kind: BookKind, a: string | undefined, b: string | undefined) => cleaned(kind, a) === cleaned(kind, b)

function cleaned(kind: BookKind, text: string | undefined): string {
  return kind === 'phone' ? formatPhoneUS(text) : (text ?? '').trim()
}

function without(entries: Entry[], at: number): Entry[] {
  return at < 0 ? entries : entries.filter((_, index) => index !== at)
}
