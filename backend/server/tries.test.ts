/*
 * Checks the waits of `Tries` with a pause that records seconds and returns at once, so the test
 * takes no real time.
 */
import { expect, it } from 'vitest'
import { Tries } from './tries.ts'

it('waits longer with each wrong password after the tenth, and no more after the right one', async () => {
  const waits: number[] = []
  const tries = new Tries(async (ms) => waits.push(ms / 1000))
  const guess = (address: string, isRight = false) => tries.run(address, async () => isRight)
  // Many at once don't get around it.
  await Promise.all(Array.from({ length: 17 }, () => guess('owner@example.com')))
  // Of 17 tries ten are free; the rest would wait 1, 2, 4, 8, 16, 32 and 64 seconds, with the last
  // two cut to 30.
  expect(waits).toEqual([1, 2, 4, 8, 16, 30, 30])
  await guess('other@example.com')
  await guess('owner@example.com', true)
  await guess('owner@example.com')
  expect(waits).toHaveLength(8)
})
