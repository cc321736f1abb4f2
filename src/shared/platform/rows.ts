import type { PostgrestError } from '@supabase/supabase-js'

/** The back end answers at most this many rows a request. */
const PAGE_ROWS = 1000
/** What the back end says to a page that begins behind the last row. */
const NO_SUCH_RANGE = 'PGRST103'
/** Longer lists of ids would make an address that servers refuse. */
const IDS_PER_READ = 100
/** How often a list that changes while it is read is begun anew. */
const TRIES = 3

interface Answer<T> {
  data: T[] | null
  error: PostgrestError | null
  /** How many rows the whole question has, when that was asked for. */
  count?: number | null
}

/** A page that was asked for but not yet sent, as the client library gives it. */
interface Page<T> extends PromiseLike<Answer<T>> {
  setHeader?(name: string, value: string): PromiseLike<Answer<T>>
}

/**
 * Reads every row of a question: the first page tells how many there are, and the others are asked for together. The
 * question must have a fixed order that ends in a unique column, else rows could stand on two pages or on none.
 */
export async function readAll<T>(
  page: (from: number, to: number) => Page<T>,
  /** Rows that hold many others come in smaller pages, because a page that is taken in stands still meanwhile. */
  pageRows = PAGE_ROWS,
): Promise<T[]> {
  const read = async (index: number) => {
    const asked = page(index * pageRows, (index + 1) * pageRows - 1)
    const answer = await (asked.setHeader?.('Prefer', 'count=exact') ?? asked)
    // The list became shorter than where this page begins.
    if (index && answer.error?.code === NO_SUCH_RANGE) return { rows: [], total: -1 }
    const rows = rowsOf(answer)
    if (rows.length === pageRows && answer.count == null)
      throw new Error('The answer does not say how many rows follow.')
    return { rows, total: answer.count ?? rows.length }
  }
  for (let tried = 1; ; tried++) {
    const first = await read(0)
    const further = Math.ceil(first.total / pageRows) - 1
    const pages = [first, ...(await Promise.all(Array.from({ length: Math.max(0, further) }, (_, i) => read(i + 1))))]
    // A row that came or went meanwhile moves those behind it to another page, past a reader.
    if (tried === TRIES || pages.every(({ total }) => total === first.total)) return pages.flatMap(({ rows }) => rows)
  }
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

/** The answer of a write without the right to it, and of one to a row that is gone. */
export class NothingChanged extends Error {
  override readonly message = 'Nothing was changed. You may not have the right, or it is gone.'
}

/**
 * Checks that a write reached at least one row: a change that the person has no right to, or that somebody else was
 * faster with, is answered like a success with nothing in it. The write has to ask its rows back.
 *
 * Where no answer came, only that may have been lost. Columns can be set twice, so the write is sent once more: awaiting
 * a question of the client library sends it.
 */
export async function changedRows<T>(write: PromiseLike<Answer<T>>): Promise<T[]> {
  const first = await write
  const rows = rowsOf(first.error && !isRefusal(first.error) ? await write : first)
  if (rows.length) return rows
  throw first.error ?? new NothingChanged()
}

/** Writes the columns that an edit changed, if there are any. */
export async function writeChanges<Columns extends object, T>(
  changed: Columns,
  write: (changed: Columns) => PromiseLike<Answer<T>>,
): Promise<void> {
  if (Object.keys(changed).length) await changedRows(write(changed))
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

/** Whether the back end said no. After any other failure nobody knows: only the answer may have been lost. */
export const isRefusal = (error: unknown) => Boolean((error as { code?: unknown } | null)?.code)

/** What Chromium, Safari and Firefox say when there is no network or no answer; nobody should have to read that. */
const NO_NETWORK = /failed to fetch|load failed|networkerror|timed out/i

export function messageOf(error: unknown): string {
  const given = (error as { message?: unknown } | null)?.message
  const message = typeof given === 'string' ? given : String(error)
  return NO_NETWORK.test(message) ? 'No connection. Try again when you are back online.' : message
}
