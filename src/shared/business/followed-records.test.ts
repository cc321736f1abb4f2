/*
 * Checks that followRecords gets past readings and questions that are never answered. The mocked
 * feed hands out the handlers that followRecords registers, so a test can report a change or ask
 * for a catch-up itself. Each call replaces those handlers, and a test thus drives its own
 * followRecords.
 */
import { expect, it, vi } from 'vitest'
import { followRecords } from './followed-records.ts'

const feed = vi.hoisted(() => ({ hear: (_: object) => {}, catchUp: () => {} }))
const server = vi.hoisted(() => ({ asked: 0, open: 0 }))
vi.mock('./backend.ts', () => {
  const rpc = () => {
    server.asked++
    server.open++
    // Only the abort settles a question, so `open` counts those that were not given up.
    const giveUp = (signal: AbortSignal) =>
      new Promise((resolve) => {
        signal.addEventListener('abort', () => {
          server.open--
          resolve({ error: { message: 'given up' } })
        })
      })
    return Object.assign(new Promise(() => {}), { abortSignal: giveUp })
  }
  return { db: { rpc } }
})
vi.mock('./feeds.ts', () => ({
  onRows: (_channel: string, _table: string, { UPDATE }: { UPDATE: typeof feed.hear }, catchUp: () => void) => {
    Object.assign(feed, { hear: UPDATE, catchUp })
  },
}))

it('a reading that never gets an answer does not keep the next changes from the page', async () => {
  vi.useFakeTimers()
  const jobs = vi.fn(async () => undefined)
  followRecords({ customers: () => new Promise(() => {}), jobs })
  feed.hear({ kind: 'customers', id: 'maya', changed_at: '1' })
  await vi.advanceTimersByTimeAsync(1000)
  feed.hear({ kind: 'jobs', id: 'wash', changed_at: '2' })
  // The first reading is dropped about 20 seconds after it began, and the second follows after
  // another short pause.
  await vi.advanceTimersByTimeAsync(25_000)
  expect(jobs).toHaveBeenCalledWith(['wash'], expect.anything())
})

it('what happened meanwhile is asked again and again, but never twice at a time', async () => {
  vi.useFakeTimers()
  // The platform's own timeout does not run on the fake clock, so it is rebuilt on the faked
  // `setTimeout`.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const limit = new AbortController()
    setTimeout(() => limit.abort(), ms)
    return limit.signal
  })
  followRecords({})
  feed.catchUp()
  await vi.advanceTimersByTimeAsync(100_000)
  expect(server.asked).toBeGreaterThan(2)
  expect(server.open).toBeLessThan(2)
})
