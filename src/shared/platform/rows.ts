import type { PostgrestError } from '@supabase/supabase-js'

/** The back end answers at most this many rows a request. */
const PAGE_ROWS = 1000
/** Longer lists of ids would make an address that servers refuse. */
const IDS_PER_READ = 100
const PAGES_AT_ONCE = 4

interface Answer<T> {
  data: T[] | null
  error: PostgrestError | null
}

/**
 * Reads every row of a question, page by page. The question must have a fixed order that ends in a unique column,
 * else rows could stand on two pages or on none.
 */
export async function readAll<T>(page: (from: number, to: number) => PromiseLike<Answer<T>>): Promise<T[]> {
  const read = async (index: number) => rowsOf(await page(index * PAGE_ROWS, (index + 1) * PAGE_ROWS - 1))
  const rows = await read(0)
  let next = 1
  let complete = rows.length < PAGE_ROWS
  while (!complete) {
    const pages = await Promise.all(Array.from({ length: PAGES_AT_ONCE }, (_, i) => read(next + i)))
    next += PAGES_AT_ONCE
    for (const found of pages) {
      rows.push(...found)
      complete ||= found.length < PAGE_ROWS
    }
  }
  return rows
}

/** Reads the rows of many ids, in groups that fit into an address. */
export async function readIn<T>(
  ids: readonly string[],
  read: (group: string[]) => PromiseLike<Answer<T>>,
): Promise<T[]> {
  const groups: string[][] = []
  for (let at = 0; at < ids.length; at += IDS_PER_READ) groups.push(ids.slice(at, at + IDS_PER_READ))
  return (await Promise.all(groups.map(async (group) => rowsOf(await read(group))))).flat()
}

/**
 * Checks that a write reached at least one row: a change that the person has no right to, or that somebody else was
 * faster with, is answered like a success with nothing in it. The write has to ask its rows back.
 */
export async function changedRows<T>(write: PromiseLike<Answer<T>>): Promise<T[]> {
  const rows = rowsOf(await write)
  if (rows.length === 0) throw new Error('Nothing was changed. You may not have the right, or it is gone.')
  return rows
}

/** The rows of an answer; an error is thrown with the back end's own message. */
export function rowsOf<T>({ data, error }: Answer<T>): T[] {
  if (error) throw error
  return data ?? []
}

/**
 * A text as a pattern for `ilike`, its own wildcards escaped. The service also reads `*` as one, which cannot be escaped,
 * so the answer has to be compared once more.
 */
export function exactly(text: string): string {
  return text.replace(/[\\%_]/g, '\\$&')
}

/** What Chromium, Safari and Firefox say when there is no network; nobody should have to read that. */
const NO_NETWORK = /failed to fetch|load failed|networkerror/i

export function messageOf(error: unknown): string {
  const given = (error as { message?: unknown } | null)?.message
  const message = typeof given === 'string' ? given : String(error)
  return NO_NETWORK.test(message) ? 'No connection. Try again when you are back online.' : message
}
