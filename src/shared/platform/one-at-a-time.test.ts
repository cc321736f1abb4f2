/*
 * Keeps each run open through a callback in `ends`, so the test decides when it ends and whether
 * it fails. The length of `ends` counts the runs started.
 */
import { expect, it } from 'vitest'
import { oneAtATime } from './one-at-a-time.ts'

it('keeps one run going and at most one waiting, also when a run fails', async () => {
  const ends: ((ok: boolean) => void)[] = []
  const run = oneAtATime(
    () => new Promise((resolve, reject) => ends.push((ok) => (ok ? resolve() : reject(new Error('lost'))))),
  )
  const first = run()
  const second = run()
  const third = run()
  expect(ends).toHaveLength(1)
  ends[0]?.(false)
  await expect(first).rejects.toThrow('lost')
  await Promise.resolve()
  expect(ends).toHaveLength(2)
  ends[1]?.(true)
  await Promise.all([second, third])
  // `second` and `third` share one promise, so three calls made two runs.
  expect(ends).toHaveLength(2)
})
