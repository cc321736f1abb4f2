import type { PostgrestError } from '@supabase/supabase-js'
import { isUndone } from './refusals.ts'

/** The back end answers at most this many rows a request. */
const PAGE_ROWS = 1000
/** As many rows that hold others: a part that is taken in stands still meanwhile. */
const PART_ROWS = 400
/** What the back end says to a page that begins behind the last row. */
const NO_SUCH_RANGE = 'PGRST103'
/** Longer lists of ids would make an address that servers refuse. */
const IDS_PER_READ = 100
/** Browsers send no more at once anyway, and writing fifty questions in one go keeps a phone from answering. */
const PARTS_AT_ONCE = 6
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

const counted = <T>(page: Page<T>) => page.setHeader?.('Prefer', 'count=exact') ?? page

function totalOf<T>({ count }: Answer<T>, rows: T[], most: number): number {
  if (rows.length === most && count == null) throw new Error('The answer does not say how many rows follow.')
  return count ?? rows.length
}

/**
 * Reads every row of a question: the first page tells how many there are, and the others are asked for together. The
 * question must have a fixed order that ends in a unique column, else rows could stand on two pages or on none.
 */
export async function readAll<T>(page: (from: number, to: number) => Page<T>): Promise<T[]> {
  const read = async (index: number) => {
    const answer = await counted(page(index * PAGE_ROWS, (index + 1) * PAGE_ROWS - 1))
    // The list became shorter than where this page begins.
    if (index && answer.error?.code === NO_SUCH_RANGE) return { rows: [], total: -1 }
    const rows = rowsOf(answer)
    return { rows, total: totalOf(answer, rows, PAGE_ROWS) }
  }
  for (let tried = 1; ; tried++) {
    const first = await read(0)
    const further = Math.ceil(first.total / PAGE_ROWS) - 1
    const pages = [first, ...(await Promise.all(Array.from({ length: Math.max(0, further) }, (_, i) => read(i + 1))))]
    // A row that came or went meanwhile moves those behind it to another page, past a reader.
    if (tried === TRIES || pages.every(({ total }) => total === first.total)) return pages.flatMap(({ rows }) => rows)
  }
}

interface Unordered<T> extends Page<T> {
  gt(column: 'id', value: string): this
  lte(column: 'id', value: string): this
  order(column: 'id'): this
  limit(rows: number): this
}

/**
 * Reads every row of a question whose rows hold others, in the order of their ids. The back end gathers what a row holds
 * before it skips the row, so that each page of `readAll` would cost as much as all before it. Here each part begins
 * behind an id: ids are random, and equal parts of their range hold about as many rows each.
 */
export async function readAllById<T extends { id: string }>(question: () => Unordered<T>): Promise<T[]> {
  const first = await counted(question().order('id').limit(PART_ROWS))
  const rows = rowsOf(first)
  const further = Math.ceil((totalOf(first, rows, PART_ROWS) - rows.length) / PART_ROWS)
  const last = rows.at(-1)
  if (!last || further < 1) return rows

  const readPart = async (after: string, to: string): Promise<T[]> => {
    const part = rowsOf(await question().gt('id', after).lte('id', to).order('id').limit(PAGE_ROWS))
    // Some ids are not random, and then many rows may stand in one part.
    return part.length < PAGE_ROWS ? part : [...part, ...(await readPart(part.at(-1)!.id, to))]
  }
  const start = Number.parseInt(last.id.slice(0, 8), 16)
  const ends = Array.from({ length: further }, (_, i) => {
    const end = start + Math.floor(((0xffffffff - start) * (i + 1)) / further)
    return `${end.toString(16).padStart(8, '0')}-ffff-ffff-ffff-ffffffffffff`
  })
  const parts: T[][] = []
  const unread = [...ends.entries()]
  const readOn = async () => {
    for (let next = unread.shift(); next; next = unread.shift()) {
      const [i, end] = next
      parts[i] = await readPart(ends[i - 1] ?? last.id, end)
    }
  }
  await Promise.all(Array.from({ length: PARTS_AT_ONCE }, readOn))
  return [...rows, ...parts.flat()]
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
  const rows = rowsOf(first.error && !isUndone(first.error) ? await write : first)
  if (rows.length) return rows
  throw first.error ?? new NothingChanged()
}

const OVERTAKEN = 'PT409'
const TRIES_OVER_OTHERS = 5

/**
 * For a change that builds on what is stored. `write` reads the row, and names its version in what it writes: where
 * somebody else was faster, that is refused, and it begins anew.
 */
export async function overOthers<Answer>(write: () => Promise<Answer>): Promise<Answer> {
  for (let tried = 1; ; tried++) {
    try {
      return await write()
    } catch (error) {
      if ((error as { code?: unknown } | null)?.code !== OVERTAKEN || tried === TRIES_OVER_OTHERS) throw error
    }
  }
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

/** What Chromium, Safari and Firefox say when there is no network or no answer; nobody should have to read that. */
const NO_NETWORK = /failed to fetch|load failed|networkerror|timed out/i

/** What the database says of an id that was cut short in a link. */
const NO_ID = /invalid input syntax for type uuid/

/** What it says of an amount, or a price that one is part of, with more digits than it has. */
const TOO_BIG = /^numeric field overflow|out of range for type/

const MAYBE_SAVED = 'No answer. It may have been saved.'

/** For a write of which no answer came, and that can't be looked for either. */
export class NoAnswer extends Error {
  override readonly message = MAYBE_SAVED
  readonly answered = false
}

/** Whether nobody knows what became of a write. Refusals are answers, and so are errors that the page itself throws. */
export function isUnanswered(error: unknown): boolean {
  const { answered, code, status } = (error ?? {}) as { answered?: boolean; code?: unknown; status?: unknown }
  if (answered !== undefined) return !answered
  return !isUndone(error) && (code !== undefined || status !== undefined || NO_NETWORK.test(String(error)))
}

/** For what does nothing twice: where no answer came, it is sent once more. */
export const onceMore = <Answer>(send: () => Promise<Answer>): Promise<Answer> =>
  send().catch((error) => {
    if (!isUnanswered(error)) throw error
    return send()
  })

/** What the person is told when a write failed. That something "was not" done is only said where it is known. */
export function failureText(what: string, error: unknown): string {
  if (!isUnanswered(error)) return [what, messageOf(error)].filter(Boolean).join(' ')
  // Some say themselves what may have been done.
  return error instanceof Error && 'answered' in error ? error.message : MAYBE_SAVED
}

export function messageOf(error: unknown): string {
  const given = (error as { message?: unknown } | null)?.message
  const message = typeof given === 'string' ? given : String(error)
  if (NO_ID.test(message)) return 'This does not exist any more, or you may not see it.'
  if (TOO_BIG.test(message)) return 'That number is too big.'
  return NO_NETWORK.test(message) ? 'No connection. Try again when you are back online.' : message
}
