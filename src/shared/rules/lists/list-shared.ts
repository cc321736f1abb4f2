import { grouped } from '../values/groups.ts'
import { phoneDigits } from '../values/phone.ts'
import { digits, fold } from '../values/text.ts'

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
  return (...fields) => foldedFields(...fields).includes(wanted)
}

/**
 * For lists of thousands, which are searched at every keystroke: the texts of a list are made once, when they are first
 * needed. `textOf` names what a record is searched by.
 */
export function searchTexts<T>(records: readonly T[], textOf: (record: T) => string): (at: number) => string {
  let texts: string[] | undefined
  return (at) => {
    texts ??= records.map(textOf)
    return texts[at]!
  }
}

/** Fewer may just as well be a part of a name or of a job's number. */
const FEWEST_DIGITS = 3

/** The digits of a text that can be a part of a phone number, however it is typed. */
export function phonePart(query: Text, fewest = FEWEST_DIGITS): string {
  const number = phoneDigits(query)
  return number.length >= fewest ? number : ''
}

/** The digits of each line. */
export const phoneDigitsOf = (phones: Text) => (phones ?? '').split('\n').map(digits).join('\n')

/** Job numbers are shown with their sign, and so people type them. */
export const foldedQuery = (query: Text) => fold(query).replace(/^#(?=\d)/, '')

/**
 * Says of the same records many times which a text finds, each by its place. Where it may be a phone number, its digits
 * find the record as well; several phones stand on a line each. No text finds all.
 */
export function recordFinder<T>(
  records: readonly T[],
  textOf: (record: T) => string,
  phoneOf: (record: T) => Text = () => '',
): (query: Text, number?: string) => (at: number) => boolean {
  const text = searchTexts(records, textOf)
  const phone = searchTexts(records, (record) => phoneDigitsOf(phoneOf(record)))
  return (query, number = phonePart(query)) => {
    const wanted = foldedQuery(query)
    return (at) => !wanted || text(at).includes(wanted) || Boolean(number && phone(at).includes(number))
  }
}

/** Several fields as one text to be searched. */
export const foldedFields = (...fields: unknown[]) => fold(fields.join('\n'))

export function count<T, K extends string>(records: readonly T[], keys: readonly K[], keyOf: (record: T) => Text) {
  const counts = new Map<Text, number>(keys.map((key) => [key, 0]))
  for (const record of records) {
    const key = keyOf(record)
    const counted = counts.get(key)
    if (counted !== undefined) counts.set(key, counted + 1)
  }
  return { all: records.length, ...Object.fromEntries(counts) } as Record<K | 'all', number>
}

/** Records without a date come before all others. */
export const OLDEST = Number.MIN_SAFE_INTEGER

export function timeOf(date: DateLike): number {
  return date ? date.getTime() : OLDEST
}

/**
 * A sorted copy, newest first unless asked for "asc"; equal records keep their order. Many jobs share a time, and numbers
 * alone are sorted at a fraction of comparing records.
 */
export function sorted<T>(records: readonly T[], direction: Text, keyOf: (record: T) => number): T[] {
  const groups = grouped(records, keyOf)
  const keys = Float64Array.from(groups.keys()).sort()
  if (direction !== 'asc') keys.reverse()
  return [...keys].flatMap((key) => groups.get(key) ?? [])
}
