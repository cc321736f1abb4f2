/*
 * Starts two pieces of work for one record and one for another, and reads from a shared list in
 * which order they ended.
 */
import { expect, it } from 'vitest'
import { InTurn } from './in-turn.ts'

it('runs the work of one record in its order and goes on after a failure', async () => {
  const writes = new InTurn<object>()
  const record = {}
  const done: string[] = []
  const slow = writes.run(record, async () => {
    // Without the queue, this wait would let `second` end before `first`.
    await new Promise((resolve) => setTimeout(resolve, 5))
    done.push('first')
    throw new Error('lost')
  })
  const next = writes.run(record, async () => void done.push('second'))
  const other = writes.run({}, async () => void done.push('another record'))
  await expect(slow).rejects.toThrow('lost')
  await Promise.all([next, other])
  expect(done).toEqual(['another record', 'first', 'second'])
  // Each turn removes its entry before its promise settles.
  expect(writes.isBusy(record)).toBe(false)
})
