import { expect, it } from 'vitest'
import { changedRows, readAll } from './rows.ts'

const table = (size: number) => (from: number, to: number) =>
  Promise.resolve({
    data: Array.from({ length: Math.max(0, Math.min(to + 1, size) - from) }, (_, i) => from + i),
    error: null,
  })

it.each([0, 999, 1000, 1001, 6000])('reads all of %i rows in their order', async (size) => {
  const rows = await readAll(table(size))
  expect(rows).toHaveLength(size)
  expect(rows.every((row, i) => row === i)).toBe(true)
})

it('takes a write that changed nothing for a failure', async () => {
  await expect(changedRows(Promise.resolve({ data: [], error: null }))).rejects.toThrow()
})
