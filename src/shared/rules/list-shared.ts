import { fold } from './text.ts'

/** What the console's lists have in common: chips, counts, search and order. */

export type Text = string | null | undefined
export type DateLike = Date | null | undefined

export interface ListOptions {
  status?: Text
  query?: Text
}

/** The chosen chip, or nothing for "all". */
export function chip(value: Text): string {
  return value && value !== 'all' ? value : ''
}

/** A test of one record's fields. They are folded as one text, which costs a fraction of folding each. */
export function search(query: Text): (...fields: unknown[]) => boolean {
  const wanted = fold(query)
  if (!wanted) return () => true
  return (...fields) => fold(fields.join('\n')).includes(wanted)
}

export function count<T, K extends string>(records: readonly T[], keys: readonly K[], keyOf: (record: T) => Text) {
  const counts = Object.fromEntries([['all', records.length], ...keys.map((key) => [key, 0])]) as Record<
    K | 'all',
    number
  >
  for (const record of records) {
    const key = keys.find((each) => each === keyOf(record))
    if (key) counts[key]++
  }
  return counts
}

/** Records without a date come before all others. */
export const OLDEST = Number.MIN_SAFE_INTEGER

export function timeOf(date: DateLike): number {
  return date ? date.getTime() : OLDEST
}

/** A sorted copy, newest first unless asked for "asc"; equal records keep their order. Keys are worked out once. */
export function sorted<T>(records: readonly T[], direction: Text, keyOf: (record: T) => number): T[] {
  const sign = direction === 'asc' ? 1 : -1
  return records
    .map((record) => ({ record, key: sign * keyOf(record) }))
    .sort((a, b) => a.key - b.key)
    .map(({ record }) => record)
}
