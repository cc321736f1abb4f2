import { expect, it } from 'vitest'
import { changedRows, readAll } from './rows.ts'

/** Answers as the back end does; `asked` runs before each answer. */
function table(rows: number[], asked: (from: number) => void = () => {}) {
  return (from: number, to: number) => {
    const answer = async (count: boolean) => {
      asked(from)
      if (from > rows.length) return { data: null, error: { code: 'PGRST103' } as never }
      return { data: rows.slice(from, to + 1), error: null, count: count ? rows.length : null }
    }
    return {
      setHeader: (name: string, value: string) => answer(name === 'Prefer' && value === 'count=exact'),
      // biome-ignore lint/suspicious/noThenProperty: the client library's questions are sent by awaiting them
      then: ((done, failed) => answer(false).then(done, failed)) as Promise<Awaited<ReturnType<typeof answer>>>['then'],
    }
  }
}

const upTo = (size: number) => Array.from({ length: size }, (_, i) => i)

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
      if (!from || changed) return
      changed = true
      change(rows)
    }),
  )
  expect(found).toEqual(rows)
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
    const next = (async () => answers.shift()!) satisfies () => Promise<Answer>
    // biome-ignore lint/suspicious/noThenProperty: the client library's questions are sent by awaiting them
    return changedRows<{ id: number }>({ then: (done, failed) => next().then(done, failed) })
  }
  await expect(change([lost, stored])).resolves.toEqual(stored.data)
  // A change under a condition holds no longer the second time: nobody knows then.
  await expect(change([lost, { data: [], error: null }])).rejects.toBe(lost.error)
  await expect(change([refused, stored])).rejects.toBe(refused.error)
})
