/*
 * Checks the paged readers and the checked write against a back end held in memory. The fakes
 * answer only when a question is awaited or given its header, as the readers expect, and call
 * `asked` first, which lets a test count the questions or change the rows between two pages. What
 * is compared is both the rows found and how many questions they took.
 */
import { expect, it } from 'vitest'
import { changedRows, readAll, readAllById } from './rows.ts'

/** A question as the client library has it: sent by awaiting it, with its rows counted when a header asks for that. */
const question = <Answer>(answer: (count: boolean) => Promise<Answer>) => ({
  setHeader: (name: string, value: string) => answer(name === 'Prefer' && value === 'count=exact'),
  // biome-ignore lint/suspicious/noThenProperty: awaiting sends it
  then: ((done, failed) => answer(false).then(done, failed)) as Promise<Answer>['then'],
})

/** Answers as the back end does; `asked` runs before each answer. */
const table =
  (rows: number[], asked: (from: number) => void = () => {}) =>
  (from: number, to: number) =>
    question(async (count) => {
      asked(from)
      // A page that begins exactly at the end is merely empty; only one beyond it is an error.
      if (from > rows.length) return { data: null, error: { code: 'PGRST103' } as never }
      // `to` is inclusive, but the end of `slice` is not.
      return { data: rows.slice(from, to + 1), error: null, count: count ? rows.length : null }
    })

const upTo = (size: number) => Array.from({ length: size }, (_, i) => i)

// With 1000 rows the page is full, yet its count says that nothing follows, so no second question
// is sent.
it.each([
  [0, 1],
  [999, 1],
  [1000, 1],
  [1001, 2],
  [6000, 6],
])('reads all of %i rows in their order with %i questions', async (size, questions) => {
  const asked: number[] = []
  expect(await readAll(table(upTo(size), (from) => asked.push(from)))).toEqual(upTo(size))
  expect(asked).toHaveLength(questions)
})

it.each([
  ['added at the front', (rows: number[]) => rows.unshift(-1)],
  ['added at the end', (rows: number[]) => rows.push(2000)],
  ['deleted', (rows: number[]) => rows.splice(0, 1001)],
])('misses and repeats no row when some are %s meanwhile', async (_, change) => {
  const rows = upTo(2000)
  let changed = false
  const found = await readAll(
    table(rows, (from) => {
      // The change comes once, after the first page was answered and before a later one. Deleting
      // 1001 of 2000 rows leaves 999, so the page from 1000 gets the range error, the totals
      // differ and the reading begins anew.
      if (!from || changed) return
      changed = true
      change(rows)
    }),
  )
  expect(found).toEqual(rows)
})

type ById = ReturnType<Parameters<typeof readAllById<{ id: string }>>[0]>

/** The same for questions that name a range of ids. */
const tableById = (ids: string[], asked: () => void) => (): ById => {
  // Each question gets its own range, because several parts are read at once. 'g' sorts behind
  // every hexadecimal digit, so a question without `lte` has no upper end.
  const range = { after: '', to: 'g', most: 0 }
  const limited = (limit: Partial<typeof range>) => {
    Object.assign(range, limit)
    return asking
  }
  const asking: ById = {
    ...question(async (count) => {
      asked()
      const found = ids.filter((id) => id > range.after && id <= range.to).sort()
      return { data: found.slice(0, range.most).map((id) => ({ id })), error: null, count: count ? found.length : null }
    }),
    gt: (_: 'id', after: string) => limited({ after }),
    lte: (_: 'id', to: string) => limited({ to }),
    order: () => asking,
    // However many rows are asked for, an answer holds at most 1000, as with the real back end.
    limit: (rows: number) => limited({ most: Math.min(rows, 1000) }),
  }
  return asking
}

const idOf = (prefix: number, n = 0) =>
  `${prefix.toString(16).padStart(8, '0')}-0000-4000-8000-${String(n).padStart(12, '0')}`

// For the ids counted up, the first question brings 400 of 3400 rows and plans 8 parts. All 3000
// others share one prefix and fall into the first part, which takes three full reads and an empty
// one; with the 7 empty parts that makes 1 + 4 + 7 = 12.
it.each([
  ['no row', [], 1],
  ['one part', upTo(400).map((n) => idOf(n * 7)), 1],
  ['random ids', upTo(5000).map((n) => idOf((n * 2654435761) % 2 ** 32)), 13],
  ['ids counted up', upTo(3400).map((n) => idOf(10, n)), 12],
  ['ids at the end of the range', upTo(1500).map((n) => idOf(0xffffffff, n)), 5],
])('reads everything once by id: %s', async (_, ids, questions) => {
  let asked = 0
  const found = await readAllById(tableById(ids, () => asked++))
  expect(found.map(({ id }) => id)).toEqual([...ids].sort())
  expect(asked).toBeLessThanOrEqual(questions)
})

it('takes a write that changed nothing for a failure', async () => {
  await expect(changedRows(Promise.resolve({ data: [], error: null }))).rejects.toThrow()
})

it('sends a change once more when only its answer was lost', async () => {
  const lost = { data: null, error: { message: 'Failed to fetch', code: '' } as never }
  const refused = { data: null, error: { message: 'You may not do this.', code: '42501' } as never }
  const stored = { data: [{ id: 1 }], error: null }
  type Answer = { data: { id: number }[] | null; error: never | null }
  const change = (answers: Answer[]) => {
    // Each await takes the next answer, so awaiting twice counts as sending twice. A plain promise
    // would repeat its first answer.
    const next = (async () => answers.shift()!) satisfies () => Promise<Answer>
    // biome-ignore lint/suspicious/noThenProperty: the client library's questions are sent by awaiting them
    return changedRows<{ id: number }>({ then: (done, failed) => next().then(done, failed) })
  }
  await expect(change([lost, stored])).resolves.toEqual(stored.data)
  // A change under a condition holds no longer the second time: nobody knows then.
  await expect(change([lost, { data: [], error: null }])).rejects.toBe(lost.error)
  // A refusal is known to have done nothing, so it is thrown at once; a second sending would reach
  // `stored` and wrongly succeed.
  await expect(change([refused, stored])).rejects.toBe(refused.error)
})
